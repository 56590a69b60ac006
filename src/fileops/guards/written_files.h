// What an operation has brought to its target. "Overwrite all" does not count for these: two sources may have
// one target name (search results, masks, volumes that ignore case), and a move would lose the first.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

using FileId = std::pair<std::uint64_t, std::uint64_t>;  // volume and inode

// An entry is known again by volume and inode, or by its path: FAT gives a file another inode at the next
// mount.
class WrittenFiles {
 public:
  void Add(const FileId& id, std::string_view path);
  // A folder that was renamed with all its contents: all below it counts, too.
  void AddFolder(const FileId& id, std::string_view path);
  bool Has(const FileId& id, std::string_view path) const;

 private:
  bool HasItself(const FileId& id, std::string_view path) const;

  std::set<FileId> ids_;
  bool hasFolders_ = false;
  // Most operations never ask, so paths are indexed only with the next question.
  mutable std::vector<std::string> fresh_;
  mutable std::unordered_multimap<std::string, std::string> paths_;  // by SpellingKey
};
