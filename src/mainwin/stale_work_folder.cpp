#include "mainwin/stale_work_folder.h"

#include <algorithm>
#include <string>

#include "foundation/files/tree_walk.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/instances.h"
#include "platform/paths.h"

namespace {

constexpr char kSection[] = "Configuration", kKey[] = "WipeDir";

bool IsWorkFolderName(std::string_view name) {
  if (name.starts_with("$qv")) return true;
  const bool numbered = name.starts_with("_zv") && name.size() > 3;
  return numbered && std::all_of(name.begin() + 3, name.end(), IsDigit);
}

bool IsOwnWorkFolder(const std::string& path) {
  Entry entry;
  return IsWorkFolderName(NameOf(path)) && FolderOf(path) == KnownDir(Known::Temporary) + "\\" &&
         Stat(path, entry) == 0 && entry.IsFolder() && !entry.link;
}

void Wipe(const std::string& folder) {
  for (TreeWalk walk(folder); const TreeStep* step = walk.Next();) {
    // What cannot be removed stays; there is nobody to tell.
    [[maybe_unused]] IoError error = 0;
    if (step->kind == TreeStep::File) error = Remove(step->path, true);
    if (step->kind == TreeStep::FolderEnd) error = RemoveDir(step->path);
  }
}

}  // namespace

void WipeLeftoverDir() {
  IniFile settings = MainSettings();
  const std::string folder(DelBackslash(settings.Get(kSection, kKey)));
  if (!IsWorkFolderName(NameOf(folder)) || OtherInstanceRuns()) return;
  if (IsOwnWorkFolder(folder)) Wipe(folder);
  [[maybe_unused]] const IoError error = settings.Set(kSection, kKey, "");
}
