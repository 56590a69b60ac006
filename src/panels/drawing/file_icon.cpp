#include "panels/drawing/file_icon.h"

#include <algorithm>
#include <iterator>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "panels/model/archive_ext.h"
#include "panels/model/fs_plugin_list.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"
#include "platform/desktop/file_types.h"
#include "platform/files/entry.h"

namespace {

bool OneOf(std::string_view ext, std::initializer_list<const char*> list) {
  return std::ranges::any_of(list, [&](const char* known) { return SameNoCase(known, ext); });
}

// With the execute bit these are programs, whatever else their type would say: "run.sh", "python3.11".
bool NamesProgram(const tfileitem& item) {
  const std::string_view ext = item.GetExt();
  return (!ext.empty() && ext.find_first_not_of("0123456789") == ext.npos) || HasProgramEnding(item.Name);
}

bool MayReadFiles(const IconPlace& place, const Settings& settings) {
  if (place.kind != PlaceKind::Folder && place.kind != PlaceKind::Shell) return false;
  if (place.volume == VolumeKind::Network && !settings.iconsOnNet) return false;
  return settings.showExeAndLnkIcons == 1 ||
         (settings.showExeAndLnkIcons == 2 && place.volume != VolumeKind::Removable);
}

StandardIcon FolderIcon(const tfileitem& item, const IconPlace& place) {
  if (item.Name == "..") return StandardIcon::Up;
  if ((item.Flags & flag::kLink) && place.kind != PlaceKind::Archive) return StandardIcon::FolderLink;
  if (item.Marks & mark::kDrawnOpen) return StandardIcon::DropFolder;
  if (item.Flags & flag::kShared) return StandardIcon::SharedFolder;
  return item.Attr & (attr::kHidden | attr::kSystem) ? StandardIcon::HiddenFolder : StandardIcon::Folder;
}

IconChoice FileIcon(const tfileitem& item, const IconPlace& place, const Settings& settings) {
  const std::string_view ext = item.GetExt();
  const auto standard = [](StandardIcon icon) { return IconChoice{IconSource::Standard, icon}; };
  if (item.Attr & (attr::kHidden | attr::kSystem)) return standard(StandardIcon::HiddenFile);
  if (IsArchiveExt(ext))
    return standard(item.Marks & mark::kDrawnOpen ? StandardIcon::DropArchive : StandardIcon::Archive);
  if (OneOf(ext, {"exe", "com", "bat", "pif"})) return standard(StandardIcon::Program);
  if ((item.Flags & flag::kExecutable) && NamesProgram(item)) return standard(StandardIcon::Program);
  if ((item.Flags & flag::kLink) && place.kind == PlaceKind::Plugin) return standard(StandardIcon::Link);
  if (SameNoCase(ext, "desktop")) {
    const bool own = item.Size > 0 && MayReadFiles(place, settings);
    return {own ? IconSource::OwnFile : IconSource::Standard, StandardIcon::Link};
  }
  if (SameNoCase(ext, "lnk")) return standard(StandardIcon::Link);
  if (settings.showIcons == 1) return standard(StandardIcon::File);
  if (OneOf(ext, {"uue", "xxe", "b64", "mim"})) return {IconSource::OfType, StandardIcon::EncodedFile};
  const bool runs = (item.Flags & flag::kExecutable) && ext.empty();
  return {IconSource::OfType, runs ? StandardIcon::Program : StandardIcon::File};
}

}  // namespace

int IconNumber(StandardIcon icon, bool large) {
  constexpr struct {
    int large, small;
  } numbers[] = {{2, 14},  {4, 21},  {5, 15},  {7, 18},  {8, 8},   {9, 9}, {10, 19},
                 {11, 11}, {12, 16}, {13, 13}, {13, 13}, {22, 23}, {6, 17}};
  static_assert(std::size(numbers) == kStandardIcons);
  const auto& number = numbers[static_cast<int>(icon)];
  return large ? number.large : number.small;
}

const char* ThemeNameOfPlace(const tfileitem& item) {
  using namespace shell_folder;
  constexpr std::pair<std::string_view, const char*> kNames[] = {{kComputer, "computer"},
                                                                 {kControlPanel, "preferences-system"},
                                                                 {kPrinters, "printer"},
                                                                 {kTrash, "user-trash"},
                                                                 {kNetwork, "network-workgroup"}};
  const std::string_view place = IdListOf(item);
  for (const auto& [name, icon] : kNames)
    if (name == place) return icon;
  return IsUncServer(place) ? "network-server" : IsUncPath(place) ? "folder-remote" : "drive-harddisk";
}

IconChoice ChooseIcon(const tfileitem& item, const IconPlace& place, const Settings& settings) {
  IconChoice choice = item.IsDir() ? IconChoice{IconSource::Standard, FolderIcon(item, place)}
                                   : FileIcon(item, place, settings);
  constexpr int kForPlaces = 2;  // a bit of iconsSpecialFolders
  const bool special =
      item.IsDir() && !(item.Flags & flag::kHasPath) && !IdListOf(item).empty() && !IsFsPluginRoot(item);
  if (special && settings.showExeAndLnkIcons && (settings.iconsSpecialFolders & kForPlaces))
    choice.source = IconSource::OfPlace;
  return choice;
}
