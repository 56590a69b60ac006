#include "foundation/files/work_folder.h"

#include <utility>

#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

std::string NewCopyFolder() {
  const std::string start = AddBackslash(KnownDir(Known::Temporary)) + "_zv";
  for (int number = 1;; ++number) {
    const std::string folder = start + std::to_string(number);
    const IoError error = MakeDir(folder);
    if (error == 0) return folder;
    if (error != io::kAlreadyExists) return {};
  }
}

void WipeFolder(std::string_view folder) {
  for (TreeWalk walk(folder); const TreeStep* step = walk.Next();) {
    // What cannot be removed stays; there is nobody to tell.
    if (step->kind == TreeStep::File) (void)Remove(step->Held().Reach(), true);
    if (step->kind == TreeStep::FolderEnd) (void)RemoveDir(step->Held().Reach());
    if (step->kind != TreeStep::Folder) continue;
    if (walk.Folder()->IsMounted())
      walk.SkipFolder();
    else
      walk.Folder()->Unlock();
  }
}

WorkFolder& WorkFolder::operator=(WorkFolder&& other) noexcept {
  const WorkFolder former(std::exchange(path_, other.Keep()));
  return *this;
}

WorkFolder::~WorkFolder() {
  if (!path_.empty()) WipeFolder(path_);
}

std::string WorkFolder::Keep() {
  return std::exchange(path_, {});
}
