#include "fileops/guards/written_files.h"

#include "foundation/text/path_text.h"
#include "platform/files/entry.h"

#include <algorithm>

void WrittenFiles::Add(const FileId& id, std::string_view path) {
  ids_.insert(id);
  fresh_.emplace_back(path);
}

void WrittenFiles::AddFolder(const FileId& id, std::string_view path) {
  Add(id, path);
  hasFolders_ = true;
}

bool WrittenFiles::Has(const FileId& id, std::string_view path) const {
  for (const std::string& each : std::exchange(fresh_, {})) paths_.emplace(SpellingKey(each), each);
  if (HasItself(id, path)) return true;
  while (hasFolders_ && !(path = DelBackslash(FolderOf(path))).empty())
    if (Entry folder; Stat(path, folder) == 0 && HasItself({folder.volume, folder.inode}, path)) return true;
  return false;
}

// Only the volume knows whether another spelling of a path names the same entry.
bool WrittenFiles::HasItself(const FileId& id, std::string_view path) const {
  if (ids_.contains(id)) return true;
  const auto [first, end] = paths_.equal_range(SpellingKey(path));
  return std::any_of(first, end,
                     [&](const auto& each) { return each.second == path || SameEntry(each.second, path); });
}
