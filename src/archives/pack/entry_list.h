// What the next version of a ZIP or TAR archive will hold: the old entries, and the edits made to them.
#pragma once

#include <cstddef>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "archives/pack/sources.h"
#include "foundation/text/file_date.h"
#include "platform/files/changing.h"

namespace archives {

struct ListItem {
  std::string name;  // as a panel shows it; "" for what none shows
  bool folder = false;
  int old = -1;  // the writer's number for the old entry, which stays when the source is skipped
  std::int64_t locator = -1, size = 0;
  FileDate date = {};
  Source* source = nullptr;  // is written in its place
  bool keepsName = false;    // the source takes the old entry's stored name and mode
  std::string newName = {};  // of an old entry that is renamed
  bool removed = false;
};

class EntryList {
 public:
  void AddOld(const ArchiveEntry& entry, int number);

  // Asks about files that the archive holds already. The sources must outlive the list.
  [[nodiscard]] PackError Add(std::span<Source> sources, Operation& operation);
  // Removes a folder without files whose name one of the new files shall have.
  void ClearWay(std::span<const Source> sources);
  // Puts the source in the place of this entry, or adds it when the entry is gone.
  [[nodiscard]] PackError Replace(const FileData& entry, Source& source, OperationHost& host);
  [[nodiscard]] PackError Delete(std::span<const FileData> entries);
  [[nodiscard]] PackError Rename(const FileData& entry, std::string_view newName);

  bool Changed() const { return changed_; }
  std::span<ListItem> Items() { return items_; }
  std::optional<FileTime> NewestTime() const;  // of the files

 private:
  PackError AddFile(Source& source, Operation& operation);
  PackError AddNew(std::string name, Source& source, OperationHost& host);
  void Append(std::string name, Source& source);
  std::string_view FindClash(const std::string& name, bool folder) const;
  ListItem* Find(const std::string& name, bool folder);
  ListItem* FindListed(const FileData& file);
  std::vector<ListItem*> Below(std::string_view folder);
  bool IsTaken(std::string_view name) const;

  std::vector<ListItem> items_;
  // Of equal names the last one, which is the one that counts when unpacking.
  std::unordered_map<std::string, std::size_t> files_, folders_;
  std::set<std::string> sorted_;  // all names, those of folders with a final backslash
  std::unordered_map<std::int64_t, std::size_t> byLocator_;
  bool changed_ = false;
};

}  // namespace archives
