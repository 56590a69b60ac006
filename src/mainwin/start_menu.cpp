#include "mainwin/start_menu.h"

#include <string>

#include "foundation/launch.h"
#include "foundation/path_text.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "mainwin/commands.h"
#include "mainwin/typed_command.h"
#include "panels/load.h"
#include "panels/model/panel_helpers.h"

namespace {

constexpr int kMenuKey = 1056, kCommandKey = 1057, kParametersKey = 1058, kFolderKey = 1059;  // "menu%i" ...
constexpr std::size_t kMostLevels = 10;
constexpr int kF1 = 112, kFunctionKeys = 12;

// 1 to 12 are Ctrl+Alt+F1 to F12, 13 to 24 the same with Shift.
KeyStroke HotKey(int number) {
  if (number < 1 || number > 2 * kFunctionKeys) return {};
  return {kF1 + (number - 1) % kFunctionKeys, {.shift = number > kFunctionKeys, .ctrl = true, .alt = true}};
}

}  // namespace

UserMenu ReadStartMenu(const IniFile& settings, const CommandNames& names) {
  UserMenu menu;
  std::vector<std::vector<MenuItem>*> open = {&menu.items};  // only the last one grows
  for (int i = 1;; ++i) {
    const std::string caption = settings.Get("user", FormatText(kMenuKey, i));
    if (caption.empty()) return menu;
    if (caption == "--") {
      if (open.size() > 1) open.pop_back();
    } else if (caption == "-") {
      open.back()->push_back({.kind = MenuItem::Kind::Separator, .caption = {}, .items = {}});
    } else if (caption.starts_with('-')) {
      open.back()->push_back({.kind = MenuItem::Kind::Popup, .caption = caption.substr(1), .items = {}});
      if (open.size() <= kMostLevels) open.push_back(&open.back()->back().items);
    } else {
      const int command = names.NumberOf(settings.Get("user", FormatText(kCommandKey, i)));
      MenuItem item{.caption = caption, .items = {}};
      (command > 0 ? item.command : item.entry) = command > 0 ? command : i;
      open.back()->push_back(std::move(item));
      const KeyStroke key = HotKey(settings.GetInt("user", "key" + std::to_string(i), -1));
      if (key.key) menu.keys.push_back({key, command > 0 ? command : -i});
    }
  }
}

void RunStartEntry(int n, const Modifiers& held) {
  const MenuEntryAction action = MenuEntryCommand("user", n);
  if (action.kind == MenuEntryAction::Nothing) return;
  if (action.kind == MenuEntryAction::RunCommand)
    return ExecuteCommand({.number = action.command, .modifiers = held});
  const IniFile settings = MainSettings();
  const std::string stored = settings.Get("user", FormatText(kCommandKey, n));
  const std::string parameters = settings.Get("user", FormatText(kParametersKey, n));
  if (StartsWithNoCase(stored, "cd ")) {
    ExecuteCommandLine(stored);
    return;
  }
  // "%" stands for names and lists of the panels, "?" for a question.
  if (parameters.find('%') != parameters.npos || parameters.starts_with('?'))
    return ShowNotSupported(PanelHost());
  Command command = ParseStoredCommand(parameters.empty() ? stored : stored + " " + parameters);
  command.folder = ExpandPercentVars(settings.Get("user", FormatText(kFolderKey, n)));
  if (command.folder.empty()) command.folder = Panel(ActivePanel()).GetPanelDir();
  if (command.program.empty()) return;
  if (const IoError error = RunProgram(command)) ShowExecError(PanelHost(), error);
}
