#include "mainwin/menus/user_menu.h"

#include <algorithm>
#include <string>
#include <utility>

#include "commands/commands.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/load.h"

namespace {

constexpr int kMenuKey = 1056, kCommandKey = 1057, kParametersKey = 1058, kFolderKey = 1059;  // "menu%i" ...
constexpr std::size_t kMostLevels = 10;
constexpr int kMostEntries = 199;  // of the hotlist
constexpr int kF1 = 112, kFunctionKeys = 12;

// 1 to 12 are Ctrl+Alt+F1 to F12, 13 to 24 the same with Shift.
KeyStroke HotKey(int number) {
  if (number < 1 || number > 2 * kFunctionKeys) return {};
  return {kF1 + (number - 1) % kFunctionKeys, {.shift = number > kFunctionKeys, .ctrl = true, .alt = true}};
}

}  // namespace

UserMenu ReadUserMenu(std::string_view section, const IniFile& settings, const CommandNames& names) {
  UserMenu menu;
  std::vector<std::vector<MenuItem>*> open = {&menu.items};  // only the last one grows
  for (int i = 1;; ++i) {
    const std::string caption = settings.Get(section, FormatText(kMenuKey, i));
    if (caption.empty()) return menu;
    if (caption == "--") {
      if (open.size() > 1) open.pop_back();
    } else if (caption == "-") {
      open.back()->push_back({.kind = MenuItem::Kind::Separator, .caption = {}, .items = {}});
    } else if (caption.starts_with('-')) {
      open.back()->push_back({.kind = MenuItem::Kind::Popup, .caption = caption.substr(1), .items = {}});
      if (open.size() <= kMostLevels) open.push_back(&open.back()->back().items);
    } else {
      const int command = names.NumberOf(settings.Get(section, FormatText(kCommandKey, i)));
      MenuItem item{.caption = caption, .command = std::max(command, 0), .entry = i, .items = {}};
      open.back()->push_back(std::move(item));
      const KeyStroke key = HotKey(settings.GetInt(section, "key" + std::to_string(i), -1));
      if (key.key) menu.keys.push_back({key, command > 0 ? command : -i});
    }
  }
}

namespace {

// "c:\\docs\\*.txt" names a folder and what to show of it.
void ShowPlace(Side side, std::string_view stored) {
  if (StartsWithNoCase(stored, "cd ")) stored.remove_prefix(3);
  std::string path = RemoveQuotes(stored);
  if (path.find("://") != path.npos) return ShowNotSupported(PanelHost());
  PanelState& panel = Panel(side);
  const std::string name(NameOf(path));
  if (name.find_first_of("*?") != name.npos) {
    path = FolderOf(path);
    panel.mask = name;
    panel.filter = name == "*.*" ? PanelFilter::All : PanelFilter::Own;
    if (panel.filter == PanelFilter::Own) panel.ownMask = name;
  }
  if (path.empty()) return RereadPanel(side);
  if (panel.listKind != PanelListKind::Location) panel.view = panel.savedView;
  LoadPanelPath(side, {.path = path});
}

void ChangeFolders(std::string_view place, std::string_view target) {
  Side side = ActivePanel();
  if (Panel(side).view == PanelView::Tree) side = Other(side);
  if (Panel(side).view == PanelView::Tree) return PanelHost().Beep(BeepKind::Default);
  ShowPlace(side, place);
  if (!target.empty() && Panel(Other(side)).view != PanelView::Tree) ShowPlace(Other(side), target);
}

void StartEntryProgram(const std::string& stored, const std::string& parameters, const std::string& folder) {
  // "%" stands for names and lists of the panels, "?" for a question.
  if (parameters.find('%') != parameters.npos || parameters.starts_with('?'))
    return ShowNotSupported(PanelHost());
  Command command = ParseStoredCommand(parameters.empty() ? stored : stored + " " + parameters);
  command.folder = folder.empty() ? Panel(ActivePanel()).GetPanelDir() : folder;
  if (command.program.empty()) return;
  if (const IoError error = RunProgram(command)) ShowExecError(PanelHost(), error);
}

}  // namespace

void RunUserEntry(std::string_view section, int n, const Modifiers& held) {
  const MenuEntryAction action = MenuEntryCommand(section, n);
  if (action.kind == MenuEntryAction::Nothing) return;
  if (action.kind == MenuEntryAction::RunCommand)
    return ExecuteCommand({.number = action.command, .modifiers = held});
  const auto value = [&](int key) { return MainSettings().Get(section, FormatText(key, n)); };
  const std::string stored = value(kCommandKey), folder = ExpandPercentVars(value(kFolderKey));
  if (StartsWithNoCase(stored, "cd "))
    ChangeFolders(ExpandPercentVars(stored), folder);
  else
    StartEntryProgram(stored, value(kParametersKey), folder);
}

namespace {

int CountEntries(const IniFile& settings) {
  int n = 0;
  while (n < kMostEntries && !settings.Get(kHotlist, FormatText(kMenuKey, n + 1)).empty()) ++n;
  return n;
}

}  // namespace

int FindInHotlist(const IniFile& settings, std::string_view place) {
  for (int n = 1; n <= CountEntries(settings); ++n) {
    std::string stored = settings.Get(kHotlist, FormatText(kCommandKey, n));
    if (!StartsWithNoCase(stored, "cd ")) continue;
    stored.erase(0, 3);
    if (NameOf(stored).find_first_of("*?") != stored.npos) stored = FolderOf(stored);
    if (AddPathDelim(stored) == AddPathDelim(place)) return n;
  }
  return 0;
}

IoError AddToHotlist(IniFile settings, std::string_view title, std::string_view place,
                     std::string_view target) {
  const int n = std::min(CountEntries(settings) + 1, kMostEntries);
  IniFile::Batch batch(settings);
  const std::pair<int, std::string> values[] = {{kMenuKey, std::string(title)},
                                                {kCommandKey, "cd " + std::string(place)},
                                                {kFolderKey, std::string(target)}};
  for (const auto& [key, value] : values)
    if (const IoError error = settings.Set(kHotlist, FormatText(key, n), value)) return error;
  return batch.Write();
}

IoError RemoveFromHotlist(IniFile settings, int n) {
  const int last = CountEntries(settings);
  IniFile::Batch batch(settings);
  for (; n <= last; ++n)
    for (const int key : {kMenuKey, kCommandKey, kParametersKey, kFolderKey}) {
      const std::string next = n < last ? settings.Get(kHotlist, FormatText(key, n + 1)) : "";
      if (const IoError error = settings.Set(kHotlist, FormatText(key, n), next)) return error;
    }
  return batch.Write();
}
