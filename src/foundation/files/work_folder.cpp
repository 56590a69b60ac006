#include "foundation/files/work_folder.h"

#include <mutex>
#include <set>
#include <utility>

#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

// The folders that a WorkFolder owns now.
struct Owned {
  std::mutex mutex;
  std::set<std::string> folders;
};
Owned& AllOwned() {
  static auto& owned = *new Owned;  // also used when the process ends
  return owned;
}

}  // namespace

std::string NewCopyFolder() {
  const std::string start = AddBackslash(KnownDir(Known::Temporary)) + "_zv";
  for (int number = 1;; ++number) {
    const std::string folder = start + std::to_string(number);
    const IoError error = MakeDir(folder, 0700);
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

void WipeOwnedWorkFolders() {
  std::unique_lock lock(AllOwned().mutex);
  const std::set<std::string> folders = std::exchange(AllOwned().folders, {});
  lock.unlock();
  for (const std::string& folder : folders) WipeFolder(folder);
}

WorkFolder WorkFolder::Create() {
  WorkFolder folder(NewCopyFolder());
  const std::lock_guard lock(AllOwned().mutex);
  if (!folder.path_.empty()) AllOwned().folders.insert(folder.path_);
  return folder;
}

WorkFolder& WorkFolder::operator=(WorkFolder&& other) noexcept {
  const WorkFolder former(std::exchange(path_, std::exchange(other.path_, {})));
  return *this;
}

WorkFolder::~WorkFolder() {
  if (!path_.empty()) WipeFolder(Keep());
}

std::string WorkFolder::Keep() {
  const std::lock_guard lock(AllOwned().mutex);
  AllOwned().folders.erase(path_);
  return std::exchange(path_, {});
}
