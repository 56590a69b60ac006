#include "fileops/make_folder.h"

#include <vector>

#include "fileops/job/typed_names.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/tree/tree_cache.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

std::string FullName(std::string_view base, std::string_view name) {
  const std::string typed = SpellTypedNames(name.substr(0, name.find_last_not_of(' ') + 1));
  if (IsUncPath(typed) || IsAbsolutePath(typed)) return typed;
  return typed.starts_with('\\') ? AddBackslash(CutToRoot(base)) + typed.substr(1)
                                 : AddBackslash(base) + typed;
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
    if (made.changed.empty()) made.changed = FolderOf(missing.back());
  }
  UpdateTreeCaches();
  return made;
}

std::string NotMadeText(std::string_view name, IoError error) {
  return FormatText(error == io::kDenied ? text::kNoRightToMakeFolder : text::kFolderNotCreated,
                    DisplayName(name));
}
