#include "mainwin/actions/ui/window_commands.h"

#include <QApplication>
#include <QClipboard>
#include <QCursor>
#include <QMenu>
#include <cstdlib>

#include "commands/commands.h"
#include "foundation/files/find_rec.h"
#include "foundation/files/launch.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "foundation/ui/file_dialogs.h"
#include "foundation/ui/input_dialogs.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/edit_file.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/actions/typed_command.h"
#include "mainwin/actions/ui/command_line.h"
#include "mainwin/input/ui/key_filter.h"
#include "mainwin/input/ui/panel_events.h"
#include "mainwin/menus/ui/context_menu.h"
#include "mainwin/menus/ui/place_menus.h"
#include "mainwin/menus/user_menu.h"
#include "mainwin/ui/drive_bar_pair.h"
#include "mainwin/ui/help_window.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/panel_settings.h"
#include "panels/selection.h"
#include "platform/paths.h"

namespace {

using Run = std::function<void(const UserCommand&)>;

PanelState& Active() {
  return Panel(ActivePanel());
}

// Selecting by masks

void AskOwnMask(TZARVANE& window, int side) {
  TypeQuestion question{.caption = "Zarvane",
                        .prompt = LoadLangString(1),
                        .text = Panel(side).ownMask,
                        .listLabel = LoadLangString(1339),
                        .defineCaption = LoadLangString(1340)};
  if (RunComboInputDialog(&window, question) != kOk) return;
  const IoError error = DefineOwnMask(side, question.text);
  RereadPanel(side);
  TellIfUnsaved(error);
}

void SelectByAskedMask(TZARVANE& window, bool select) {
  static std::string lastMask = "*.*";
  TypeQuestion question{.caption = LoadLangString(select ? 18 : 19),
                        .prompt = LoadLangString(16),
                        .text = lastMask,
                        .listLabel = LoadLangString(1339),
                        .defineCaption = LoadLangString(1340)};
  if (RunComboInputDialog(&window, question) == kOk) {
    if (SelectByMask(Active(), question.text, select) > 0)
      lastMask = question.text;
    else
      TellNoMatches();
  }
  window.FocusActivePanel();
}

// Clipboard and files with names

void ToClipboard(const std::string& text) {
  if (!text.empty()) QApplication::clipboard()->setText(ToQt(text).remove('\r'));
}

void SaveSelection(TZARVANE& window) {
  std::string file = Active().GetPanelDir();
  if (ShowSaveDialog(&window, file, "*.*")) SaveSelectionToFile(PanelHost(), Active(), file);
}

void LoadSelection(TZARVANE& window) {
  std::string file;
  if (ShowOpenDialog(&window, file, "*.*")) LoadSelectionFromFile(Active(), file);
}

void SelectFromClipboard() {
  const std::string names = FromQt(QApplication::clipboard()->text());
  if (!names.empty()) SelectFromText(Active(), names);
}

// Places

void AskFolder(TZARVANE& window) {
  const int side = ActivePanel();
  if (Panel(side).view == PanelView::Tree) return PanelHost().Beep(BeepKind::Default);
  if (!Inputs().chooseFolder) return ShowNotSupported(PanelHost());
  if (const auto folder = Inputs().chooseFolder(&window, Panel(side).GetPanelDir()))
    LoadPanelPath(side, {.path = *folder});
}

// Parts of the window

void ToggleLayoutSwitch(TZARVANE& window, const LayoutSwitch& which) {
  const bool on = !(LoadLayoutSettings().*which.on);
  TellIfUnsaved(MainSettings().Set("Layout", which.key, on ? "1" : "0"));
  window.ArrangeBars();
}

void ToggleVertical(TZARVANE& window) {
  ChangeSettingsUnsaved([](Settings& settings) { settings.panelsVertical = !settings.panelsVertical; });
  window.ArrangeBars();
}

// The argument is the character of a drive button, below 0 for the other panel.
void PressDriveButton(TZARVANE& window, std::int64_t button) {
  if (button == 0) return PanelHost().Beep(BeepKind::Default);
  const int side = button > 0 ? ActivePanel() : ActivePanel() ^ 1;
  window.DriveButtonBars->Choose(side, static_cast<char>(std::abs(button)));
}

void ShowDividerMenu(TZARVANE& window, const QPoint& at) {
  QMenu menu(&window);
  for (int left = 20; left <= 80; left += 10)
    menu.addAction(QString("&%1/%2").arg(left).arg(100 - left))->setData(10 * left);
  if (const QAction* chosen = menu.exec(at)) window.SetDivider(chosen->data().toInt());
}

void EditSettingsFiles() {
  for (const IniFile& file : {FtpSettings(), MainSettings()})
    if (GetPathKind(file.Path()) == PathKind::File) EditFile(file.Path());
}

void ShowAbout() {
  PanelHost().Box({.text = "Zarvane\r\rINI-Files:\r" + DisplayName(MainSettings().Path()) + "\r" +
                           DisplayName(FtpSettings().Path()),
                   .icon = BoxIcon::Information});
}

void OpenInterpreter() {
  const IoError error = OpenTerminal(Active().GetPanelDir());
  if (error == io::kNotFound) return ShowNotSupported(PanelHost());  // the desktop has no terminal
  if (error) ShowExecError(PanelHost(), error);
}

// What the keyboard and the command line do when a command asks for it

void SetLineCommands(TZARVANE& window) {
  SetCommand(2004, [&](const UserCommand&) { SetCommandLine(window, {}); });
  SetCommand(2005, [&](const UserCommand&) { StepCommandHistory(window, true); });
  SetCommand(2006, [&](const UserCommand&) { StepCommandHistory(window, false); });
  SetCommand(2019, [&](const UserCommand&) {
    const std::string path = Active().AppendTreeCursorDir(Active().GetPanelPath());
    TypeIntoCommandLine(window, WordForCommandLine(path));
  });
}

void SetSelectionCommands(TZARVANE& window) {
  SetPanelCommand(14, [&](int side, const UserCommand&) { AskOwnMask(window, side); });
  SetCommand(521, [&](const UserCommand&) { SelectByAskedMask(window, true); });
  SetCommand(522, [&](const UserCommand&) { SelectByAskedMask(window, false); });
  SetCommand(2017, [](const UserCommand&) { ToClipboard(NamesAsText(Active(), NameList::Names)); });
  SetCommand(2018, [](const UserCommand&) { ToClipboard(NamesAsText(Active(), NameList::Paths)); });
  SetCommand(2021, [](const UserCommand&) { ToClipboard(NamesAsText(Active(), NameList::NetworkPaths)); });
  SetCommand(2029, [](const UserCommand&) { ToClipboard(PanelPathAsText(Active())); });
  SetCommand(2030, [](const UserCommand&) { ToClipboard(PanelPathAsText(Panel(ActivePanel() ^ 1))); });
  SetCommand(2031, [&](const UserCommand&) { SaveSelection(window); });
  SetCommand(2032, [&](const UserCommand&) { LoadSelection(window); });
  SetCommand(2033, [](const UserCommand&) { SelectFromClipboard(); });
}

void SetLayoutCommands(TZARVANE& window) {
  for (int number = 2901; number <= 2916; ++number)
    if (const LayoutSwitch* which = LayoutSwitchOf(number))
      SetCommand(number, [&window, which](const UserCommand&) { ToggleLayoutSwitch(window, *which); });
  SetCommand(1000, [&](const UserCommand& command) { PressDriveButton(window, command.argument); });
  window.SplitPanel->OnMenu = [&](const QPoint& at) { ShowDividerMenu(window, at); };
  SetCommand(305, [&](const UserCommand&) { ToggleVertical(window); });
  SetCommand(909, [&](const UserCommand&) { window.SetDivider(500); });
  SetCommand(493, [&](const UserCommand&) { window.SavePosition(); });
  SetCommand(580, [&](const UserCommand&) {
    window.SavePosition();
    SavePanelSettings(true);
  });
  SetCommand(2000, [&](const UserCommand&) { window.showMinimized(); });
  SetCommand(2015, [&](const UserCommand&) { window.showMaximized(); });
  SetCommand(2016, [&](const UserCommand&) { window.showNormal(); });
  SetCommand(4001, [&](const UserCommand&) { window.FocusPanel(1); });
  SetCommand(4002, [&](const UserCommand&) { window.FocusPanel(0); });
  SetCommand(24340, [&](const UserCommand&) { window.close(); });
}

}  // namespace

void SetWindowCommands(TZARVANE& window, KeyFilter& keys, PanelEvents& events) {
  SetLineCommands(window);
  SetSelectionCommands(window);
  SetLayoutCommands(window);
  SetPanelCommand(31, [&](int side, const UserCommand&) { events.DropDownDrives(side); });
  SetCommand(500, [&](const UserCommand&) { AskFolder(window); });
  SetCommand(511, [](const UserCommand&) { OpenInterpreter(); });
  SetCommand(526, [&](const UserCommand& command) {
    ShowHotlistMenu(window, static_cast<int>(command.argument));
    events.PopupClosed();
  });
  SetCommand(572, [&](const UserCommand& command) {
    ShowHistoryMenu(window, command.argument != 0);
    events.PopupClosed();
  });
  SetCommand(581, [](const UserCommand&) { EditSettingsFiles(); });
  SetCommand(610, [&](const UserCommand&) { ShowHelp(0, &window); });
  SetCommand(620, [&](const UserCommand&) { ShowHelp(kKeyboardHelp, &window); });
  SetCommand(690, [](const UserCommand&) { ShowAbout(); });
  for (int number = 701; number <= 898; ++number)
    SetCommand(number, [](const UserCommand& command) {
      RunUserEntry(kStartMenu, command.number - 700, command.modifiers);
    });
  SetCommand(1001, [](const UserCommand& command) {
    OpenCursorItem(ActivePanel(), {.modifiers = command.modifiers});
  });
  SetCommand(2003, [](const UserCommand& command) { EnterCursorArchive(command.modifiers); });
  SetCommand(2500, [&](const UserCommand&) {
    ShowEntryMenuAtCursor(window);
    events.PopupClosed();
  });
  SetCommand(2915, [&](const UserCommand&) { keys.OpenQuickSearch(); });
}
