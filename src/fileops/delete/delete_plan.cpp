#include "fileops/delete/delete_plan.h"

#include <algorithm>
#include <set>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/drives/volumes.h"
#include "platform/files/entry.h"

namespace {

std::string WhatToDelete(const std::vector<FileData>& entries) {
  constexpr std::size_t kShown = 5;
  const auto name = [](const FileData& entry) { return ShortPath(entry.Name); };
  if (entries.size() == 1)
    return FormatText(entries[0].IsDir() ? text::kReallyDeleteFolder : text::kReallyDeleteFile,
                      name(entries[0]));
  std::string text = FormatText(text::kReallyDeleteSeveral, entries.size()) + "\r\n";
  for (std::size_t i = 0; i < std::min(entries.size(), kShown); ++i) text += "\r\n" + name(entries[i]);
  return entries.size() > kShown ? text + "\r\n..." : text;
}

bool HasTrash(VolumeKind kind) {
  return kind != VolumeKind::Removable && kind != VolumeKind::Network;
}

}  // namespace

std::string DeleteQuestion(const std::vector<FileData>& entries, bool restorable) {
  return WhatToDelete(entries) + (restorable ? "" : NotRestorableLine(entries.size()));
}

std::string NotRestorableLine(std::size_t count) {
  return "\r\n\r\n" + LoadLangString(count == 1 ? text::kCannotBeRestored : text::kCannotBeRestoredSeveral);
}

bool UsesTrash(bool withShift) {
  const bool always = MainSettings().GetInt("Configuration", "Win95Delete", -1) > 0;
  return (always || CurrentSettings()->useTrash) != withShift;
}

bool GoToTrash(const PanelEntries& taken, bool withShift) {
  if (!UsesTrash(withShift)) return false;
  std::set<std::string> folders;
  for (std::size_t i = 0; i < taken.entries.size(); ++i) folders.emplace(FolderOf(taken.PathOf(i)));
  return std::ranges::all_of(folders, [](const std::string& folder) {
    Volume volume;
    return VolumeOf(folder, volume) != 0 || HasTrash(volume.kind);
  });
}

bool LiesBesideTrash(Operation& operation, const HeldPath& path) {
  Entry folder;
  if (!path.Folder() || path.Folder()->Stat(folder) != 0) return true;
  return HasTrash(operation.VolumeFacts(folder.volume, FolderOf(path.Path())).kind);
}

std::uint32_t DeleteFlags() {
  const auto settings = CurrentSettings();
  return (settings->confirmReadOnly ? 0 : overwrite::kDeleteReadOnly) |
         (settings->confirmHidSys ? 0 : overwrite::kDeleteHidden);
}
