#include "foundation/files/make_and_erase.h"

#include <utility>

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {
std::function<void(std::string_view)> folderCreated;

IoError MakeWithParents(std::string_view path) {
  IoError error = MakeDir(path);
  if (error == io::kNoPath && !IsRootPath(path)) {
    std::string_view parent = FolderOf(path);
    if (!IsRootPath(parent)) parent = DelBackslash(parent);
    if (parent.size() >= path.size() || MakeWithParents(parent)) return error;
    error = MakeDir(path);
  }
  if (error == io::kAlreadyExists && IsDirectory(path)) return 0;
  if (error == 0 && folderCreated) folderCreated(path);
  return error;
}
}  // namespace

IoError EraseFile(std::string_view name, bool recycle) {
  return recycle ? Trash(name) : Remove(name, true);
}

IoError ForceCreateDir(std::string_view path) {
  if (IsDirectory(path)) return 0;
  return MakeWithParents(FullPath(path));
}

void OnFolderCreated(std::function<void(std::string_view path)> created) {
  folderCreated = std::move(created);
}

bool SamePath(std::string_view a, std::string_view b) {
  return FullPath(a) == FullPath(b) || SameFile(a, b);
}
