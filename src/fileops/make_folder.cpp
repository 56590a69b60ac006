#include "fileops/make_folder.h"

#include <vector>

#include "fileops/typed_names.h"
#include "foundation/files/find_rec.h"
#include "foundation/text/path_text.h"
#include "panels/model/tree_cache.h"
#include "platform/folders.h"
#include "platform/paths.h"

namespace {

std::string FullName(std::string_view base, std::string_view name) {
  const std::string typed = ReplaceChar(TypedPath(name), '/', "\\");
  if (IsUncPath(typed)) return typed;
  const bool hasDrive = typed.size() > 2 && typed[1] == ':' && typed[2] == '\\';
  if (hasDrive) return typed.substr(0, 2) + WithAllCharacters(std::string_view(typed).substr(2));
  const std::string names = WithAllCharacters(typed);
  return names.starts_with('\\') ? AddBackslash(CutToRoot(base)) + names.substr(1)
                                 : AddBackslash(base) + names;
}

}  // namespace

NewFolder MakeFolderAt(std::string_view base, std::string_view name) {
  NewFolder made{.path = FullPath(FullName(base, name))};
  if (PathExists(made.path)) {
    made.error = io::kAlreadyExists;
    return made;
  }
  std::vector<std::string> missing;
  for (std::string_view path = made.path; !path.empty() && !PathExists(path);
       path = DelBackslash(FolderOf(path)))
    missing.emplace_back(path);
  for (; !missing.empty(); missing.pop_back()) {
    if ((made.error = MakeDir(missing.back()))) break;
    NoteCreatedDir(missing.back());
    made.changed = true;
  }
  UpdateTreeCaches();
  return made;
}
