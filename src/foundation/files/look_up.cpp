#include "foundation/files/look_up.h"

#include "foundation/text/mask_list.h"
#include "foundation/text/path_text.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

std::vector<std::string> FindNames(std::string_view pattern) {
  const std::string_view name = NameOf(pattern), folder = FolderOf(pattern);
  std::vector<std::string> names;
  Entry entry;
  if (name.find_first_of("*?") == name.npos) {
    if (!name.empty() && Stat(pattern, entry) == 0 && !IsDotDir(entry.name)) names.push_back(entry.name);
    return names;
  }
  DirReader reader;
  if (reader.Open(folder.empty() ? CurrentDir() : folder) != 0) return names;
  for (const Mask mask(name); reader.Next(entry) == 0;)
    if (!IsDotDir(entry.name) && mask.Matches(FoldedName(entry.name))) names.push_back(entry.name);
  return names;
}

PathKind GetPathKind(std::string_view path) {
  if (path.empty()) return PathKind::Missing;
  Entry entry;
  if (Stat(IsRootPath(path) ? path : DelBackslash(path), entry)) return PathKind::Missing;
  return entry.IsFolder() ? PathKind::Folder : PathKind::File;
}
