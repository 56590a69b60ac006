// All entries of an archive, indexed by folder. Immutable and shared: whoever asks for the table of a file
// gets the one that a panel or an operation holds already, as long as the file is the same.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "archives/archive.h"

namespace archives {

class TableOfContents {
 public:
  struct Folder {
    std::string_view path;                // "" for the top
    const ArchiveEntry* entry = nullptr;  // null: the archive names it only through what lies in it
    const ArchiveEntry* first = nullptr;  // the entry that named it first
    std::vector<const ArchiveEntry*> files = {};
    std::vector<int> folders = {};  // for FolderAt
  };

  explicit TableOfContents(Archive& archive);  // walks it to the end
  TableOfContents(const TableOfContents&) = delete;

  int Type() const { return type_; }
  bool Complete() const { return complete_; }  // false: the listing broke off
  bool HeadersEncrypted() const { return headersEncrypted_; }
  std::span<const ArchiveEntry> Entries() const { return entries_; }  // in the archive's order

  // Null when there is none. Of a Typed path the exact name counts first, then one in other case.
  enum class Spelling { Exact, Typed };
  const Folder* FindFolder(std::string_view path, Spelling spelling = Spelling::Exact) const;
  const Folder& FolderAt(int index) const { return folders_[index]; }
  // A file or link by name and locator; when they no longer agree, the last one of that name.
  const ArchiveEntry* FindFile(std::string_view name, std::int64_t locator = -1) const;
  // The file or link of that name, unless its size, time or checksum differ: it has changed since `entry` was
  // listed. Null also when it is gone.
  const ArchiveEntry* FindSame(const ArchiveEntry& entry) const;
  // Files, links and folder entries at any depth, and the folder's own entry; in no special order.
  std::vector<const ArchiveEntry*> Below(const Folder& folder) const;
  // What these entries of a panel stand for, folders with all below them; in the archive's order.
  std::vector<const ArchiveEntry*> Selected(std::span<const FileData> listed) const;
  // The file that a link stands for inside the archive, through further links. Null: there is none. `text`
  // is the link's.
  const ArchiveEntry* Resolve(const ArchiveEntry& link, std::string_view text) const;

 private:
  struct Key {
    int folder;
    std::string_view name;
    bool operator==(const Key&) const = default;
  };
  struct KeyHash {
    std::size_t operator()(const Key& key) const;
  };
  int AddFolder(std::string_view path, const ArchiveEntry& entry);
  std::span<const ArchiveEntry* const> Named(std::string_view name) const;

  int type_;
  bool complete_ = false, headersEncrypted_ = false;
  std::vector<ArchiveEntry> entries_;
  std::vector<Folder> folders_;
  std::unordered_map<Key, int, KeyHash> subfolders_;
  mutable std::once_flag sorted_;
  mutable std::vector<const ArchiveEntry*> byName_;  // the files; made for the first search
};

using Contents = std::shared_ptr<const TableOfContents>;

// Of an archive whose cursor has not moved yet. Never null.
Contents ContentsOfArchive(Archive& archive);
// Null when OpenArchive fails.
Contents ContentsOfArchive(std::string_view path, const OpenHow& how = {});
// After a change, which may leave size and time as they were.
void ForgetContents(std::string_view path);

}  // namespace archives
