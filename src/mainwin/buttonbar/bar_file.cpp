#include "mainwin/buttonbar/bar_file.h"

#include <algorithm>

#include "commands/commands.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "mainwin/menus/menu_state.h"
#include "mainwin/menus/run_entry.h"
#include "mainwin/menus/user_menu.h"
#include "panels/model/fs_plugin_list.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"
#include "platform/files/contents.h"
#include "platform/paths.h"

extern const std::string_view BuiltInBar;  // resources/default.bar

namespace {

constexpr std::string_view kMarker = "ZARVANE#BAR#DATA";
constexpr int kLeastIcon = 5, kMostIcon = 64;

std::string CaptionIn(const std::vector<MenuItem>& items, int command) {
  for (const MenuItem& item : items) {
    if (item.kind == MenuItem::Kind::Command && item.command == command) return item.caption;
    if (std::string caption = CaptionIn(item.items, command); !caption.empty()) return caption;
  }
  return {};
}

// The menu may have a panel's command for another panel only.
std::string MenuCaption(const Menu& menu, int command) {
  constexpr int kPanels = 3, kPerPanel = 100;
  std::string caption = CommandCaption(command);
  if (caption.empty()) caption = CaptionIn(menu, command);
  const bool ofPanel = command >= kPerPanel && command < (kPanels + 1) * kPerPanel;
  for (int panel = 1; ofPanel && caption.empty() && panel <= kPanels; ++panel)
    caption = CaptionIn(menu, panel * kPerPanel + command % kPerPanel);
  return RemoveAmpersand(caption.substr(0, caption.find('\t')));
}

}  // namespace

std::string BarFilePath(std::string_view stored) {
  return IniFile(StoredPath(stored)).Path();
}

std::string DefaultBarFileName() {
  const std::string named = MainSettings().Get(kButtonBar, "Buttonbar");
  if (!named.empty()) return BarFilePath(named);
  const std::string file = BarFilePath("default.bar");
  if (GetPathKind(file) == PathKind::Missing)
    (void)ReplaceContents(file, BuiltInBar);  // else the next start tries
  return file;
}

UserEntries ReadBar(std::string_view file) {
  return ReadEntries(IniFile(file), kButtonBar);
}

BarStyle LoadBarStyle() {
  constexpr int kLargestForSmallIcons = 30;
  const IniFile file = MainSettings();
  BarStyle style;
  style.size = std::clamp(file.GetInt(kButtonBar, "Buttonheight", style.size), kLeastIcon + BarStyle::kMargin,
                          kMostIcon + BarStyle::kMargin);
  style.flat = file.GetInt(kButtonBar, "FlatIcons", 1) != 0;
  style.smallIcons = file.GetInt(kButtonBar, "SmallIcons", style.size <= kLargestForSmallIcons) != 0;
  return style;
}

IoError SaveBarStyle(const BarStyle& style) {
  IniFile file = MainSettings();
  IniFile::Batch batch(file);
  const std::pair<const char*, int> values[] = {
      {"Buttonheight", style.size}, {"FlatIcons", style.flat}, {"SmallIcons", style.smallIcons}};
  for (const auto& [key, value] : values)
    if (const IoError error = file.Set(kButtonBar, key, std::to_string(value))) return error;
  return batch.Write();
}

int CellSizeOf(std::string_view typedIconSize) {
  const auto size = ParseInteger(typedIconSize);
  return size ? std::clamp(*size, kLeastIcon, kMostIcon) + BarStyle::kMargin : BarStyle().size;
}

IconName IconName::Read(std::string_view value) {
  const std::size_t comma = value.rfind(',');
  const auto index = comma == value.npos ? std::nullopt : ParseInteger(value.substr(comma + 1));
  return index ? IconName{std::string(value.substr(0, comma)), *index} : IconName{std::string(value)};
}

std::string IconName::Text() const {
  const bool bare = file.empty() || (index == 0 && Read(file).file == file);
  return bare ? file : file + "," + std::to_string(index);
}

bool IconName::InLibrary() const {
  return SameNoCase(NameOf(file), kIconLibrary);
}

int ButtonCommand(const UserEntry& entry, const CommandNames& names) {
  return entry.icon.empty() ? 0 : std::max(names.NumberOf(entry.cmd), -1);
}

bool TakesDroppedFiles(int command) {
  constexpr int kTakers[] = {-1, cm_SplitFile, cm_CombineFiles, cm_View, cm_Edit, cm_Delete};
  return std::ranges::find(kTakers, command) != std::end(kTakers);
}

std::string TooltipText(const UserEntry& entry, int command, const Menu& menu) {
  if (!entry.title.empty()) return entry.title;
  const std::string caption = command > 0 ? MenuCaption(menu, command) : std::string();
  return caption.empty() ? DisplayName(entry.cmd) : caption;
}

std::string FolderOfButton(const UserEntry& entry) {
  if (PlaceOfCommand(entry.path) || (entry.path.empty() && PlaceOfCommand(entry.cmd))) return {};
  const std::string_view program = std::string_view(entry.cmd).substr(0, entry.cmd.find('"', 1));
  const std::string folder =
      entry.path.empty() ? std::string(FolderOf(StoredPath(program))) : StoredPath(entry.path);
  return IsAbsolutePath(folder) ? folder : std::string();
}

UserEntry ButtonForFile(std::string_view path) {
  const std::string_view name = NameOf(path);
  return {
      .title = DisplayName(name.substr(0, name.rfind('.'))),
      .cmd = path.find(' ') == path.npos ? std::string(path) : AddQuotes(path),
      .path = std::string(FolderOf(path)),
      .icon =
          (HasExt(path, "bar") ? IconName{kIconLibrary, kSubBarIcon} : IconName{std::string(path)}).Text()};
}

std::optional<UserEntry> ButtonForPanelEntry(const PanelState& panel) {
  const tfileitem* item = panel.CursorItem();
  if (panel.SelectedCount() > 0) item = &panel.List()[panel.List().FindItemExact(panel.SelectedNames()[0])];
  if (!item || panel.location.IsArchive()) return std::nullopt;
  if (!item->IsDir() && panel.location.Kind() != PlaceKind::Connection)
    return ButtonForFile(PathOfEntry(panel, *item));
  const Location place = item->IsParent()          ? panel.location
                         : IdListOf(*item).empty() ? panel.location.Child(item->Name)
                                                   : Location{.path = std::string(IdListOf(*item))};
  return UserEntry{.title = IsFsPluginRoot(*item) ? item->Name : "",
                   .cmd = "cd " + HotlistPath(place),
                   .icon = kIconByKind};
}

std::string ButtonAsText(const UserEntry& entry, int command) {
  std::string text;
  for (const std::string& line :
       {std::string(kMarker), entry.cmd, entry.param, entry.icon, entry.title, entry.path,
        entry.iconic ? std::to_string(entry.iconic) : "", std::to_string(command)})
    text += line + "\r\n";
  return text;
}

std::optional<UserEntry> ButtonFromText(std::string_view text) {
  if (!text.starts_with(kMarker)) return std::nullopt;
  const auto line = [&] {
    const std::string_view taken = text.substr(0, text.find_first_of("\r\n"));
    text.remove_prefix(taken.size());
    text.remove_prefix(text.starts_with("\r\n") ? 2 : !text.empty());
    return std::string(taken);
  };
  line();
  UserEntry entry;
  for (std::string* value : {&entry.cmd, &entry.param, &entry.icon, &entry.title, &entry.path})
    *value = line();
  entry.iconic = ParseInteger(line()).value_or(0);
  return entry;
}
