#include "mainwin/stale_work_folder.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "foundation/files/edited_copies.h"
#include "foundation/files/work_folder.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/process/instances.h"

namespace {

constexpr char kSection[] = "Configuration", kKey[] = "WipeDir";

bool IsWorkFolderName(std::string_view name) {
  if (name.starts_with("$qv")) return true;
  const bool numbered = name.starts_with("_zv") && name.size() > 3;
  return numbered && std::all_of(name.begin() + 3, name.end(), IsDigit);
}

// One with another mode was made anew by an editor that saved its text after the copy had been removed.
bool IsOwnWorkFolder(const std::string& path) {
  constexpr unsigned kPrivate = 0700;
  Entry entry;
  return IsWorkFolderName(NameOf(path)) && FolderOf(path) == KnownDir(Known::Temporary) + "\\" &&
         Stat(path, entry) == 0 && entry.IsFolder() && !entry.link && (entry.mode & 0777) == kPrivate;
}

// Of runs that were killed.
std::vector<std::string> LeftFolders() {
  const std::string work = KnownDir(Known::Temporary);
  std::vector<std::string> folders;
  DirReader reader;
  if (reader.Open(work) != 0) return {};
  for (Entry entry; reader.Next(entry) == 0;)
    if (const std::string path = work + "\\" + entry.name; IsOwnWorkFolder(path) && !MayHoldEditedCopy(path))
      folders.push_back(path);
  return folders;
}

}  // namespace

std::thread WipeLeftoverDir() {
  IniFile settings = MainSettings();
  const std::string noted(DelBackslash(settings.Get(kSection, kKey)));
  const bool notedGoes = IsOwnWorkFolder(noted) && !MayHoldEditedCopy(noted);
  // Listed before the look for others: one that starts after it makes folders of its own.
  std::vector<std::string> folders = LeftFolders();
  if (OtherInstanceRuns()) return std::thread([] {});
  WipeUnchangedCopies();
  if (BeginListOfCopies(folders)) folders.clear();
  if (IsWorkFolderName(NameOf(noted))) {
    // Runs with other settings may have removed it since, and put a copy into a new one of that name.
    if (notedGoes) folders.push_back(noted);
    [[maybe_unused]] const IoError error = settings.Set(kSection, kKey, "");
  }
  return std::thread([folders = std::move(folders)] {
    for (const std::string& folder : folders) WipeFolder(folder);
  });
}
