#include "mainwin/stale_work_folder.h"

#include <algorithm>
#include <string>

#include "foundation/files/work_folder.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/files.h"
#include "platform/paths.h"
#include "platform/process/instances.h"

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

}  // namespace

void WipeLeftoverDir() {
  IniFile settings = MainSettings();
  const std::string folder(DelBackslash(settings.Get(kSection, kKey)));
  if (!IsWorkFolderName(NameOf(folder)) || OtherInstanceRuns()) return;
  if (IsOwnWorkFolder(folder)) WipeFolder(folder);
  [[maybe_unused]] const IoError error = settings.Set(kSection, kKey, "");
}
