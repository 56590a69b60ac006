#include "mainwin/actions/ui/window_commands.h"

#include <QApplication>
#include <QClipboard>
#include <QCursor>
#include <cstdlib>

#include "commands/commands.h"
#include "foundation/files/drives.h"
#include "foundation/files/launch.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/actions/edit_file.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/actions/typed_command.h"
#include "mainwin/actions/ui/command_line.h"
#include "mainwin/buttonbar/ui/button_bar.h"
#include "mainwin/input/ui/user_input.h"
#include "mainwin/menus/ui/context_menu.h"
#include "mainwin/menus/ui/menu_editor.h"
#include "mainwin/menus/ui/place_menus.h"
#include "mainwin/menus/user_menu.h"
#include "mainwin/ui/bars/drive_bar_pair.h"
#include "mainwin/ui/bars/path_bars.h"
#include "mainwin/ui/help_window.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "panels/model/view_mode.h"
#include "panels/name_lists.h"
#include "panels/navigation.h"
#include "panels/panel_settings.h"
#include "panels/selection.h"
#include "panels/ui/tree_chooser.h"
#include "platform/desktop/terminal.h"
#include "platform/files/contents.h"
#include "platform/paths.h"

namespace {

using Run = std::function<void(const UserCommand&)>;

PanelState& Active() {
  return Panel(ActivePanel());
}

// Selecting by masks

void AskOwnMask(TZARVANE& window, Side side) {
  TypeQuestion question{.caption = "Zarvane",
                        .prompt = LoadLangString(text::kEnterFileTypes),
                        .text = Panel(side).ownMask,
                        .listLabel = LoadLangString(text::kPredefinedSelectionTypes),
                        .defineCaption = LoadLangString(text::kDefine)};
  if (RunComboInputDialog(&window, question) != kOk) return;
  const IoError error = DefineOwnMask(side, question.text);
  RereadPanel(side);
  TellIfUnsaved(error);
}

void SelectByAskedMask(TZARVANE& window, bool select) {
  static std::string lastMask = "*.*";
  TypeQuestion question{.caption = LoadLangString(select ? text::kExpandSelection : text::kShrinkSelection),
                        .prompt = LoadLangString(text::kSpecifyFileType),
                        .text = lastMask,
                        .listLabel = LoadLangString(text::kPredefinedSelectionTypes),
                        .defineCaption = LoadLangString(text::kDefine)};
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

void CopyNames(NameList what) {
  const std::string names = NamesAsText(Active(), what);
  names.empty() ? TellNoFilesSelected() : ToClipboard(names);
}

void SaveSelection(TZARVANE& window) {
  if (Active().PrepareSelection().empty()) return TellNoFilesSelected();
  std::string file = LocalFolderOf(Active());
  if (ShowSaveDialog(&window, file, "*.*")) SaveSelectionToFile(PanelHost(), Active(), file);
}

void LoadSelection(TZARVANE& window) {
  std::string file = LocalFolderOf(Active());
  if (ShowOpenDialog(&window, file, "*.*")) LoadSelectionFromFile(Active(), file);
}

void SelectFromClipboard() {
  const std::string names = FromQt(QApplication::clipboard()->text());
  if (!names.empty()) SelectFromText(Active(), names);
}

// Places

void AskFolder(TZARVANE& window) {
  const Side side = ActivePanel();
  if (Panel(side).view == PanelView::Tree) return PanelHost().Beep(BeepKind::Default);
  const Location& place = Panel(side).location;
  if (place.Kind() == PlaceKind::Connection || place.Kind() == PlaceKind::Plugin) return;
  const auto folder = ChooseDirWithTree(&window, place.path.empty() ? StartRoot() : place.Dir());
  if (!folder) return;
  BackToFiles(Panel(side));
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
  const Side side = button > 0 ? ActivePanel() : Other(ActivePanel());
  window.DriveButtonBars->Choose(side, static_cast<char>(std::abs(button)));
}

// In the first session there are no settings yet.
void EditSettingsFiles() {
  if (const std::string own = MainSettings().Path(); !PathExists(own))
    TellIfUnsaved(ReplaceContents(own, "[Configuration]\n", 0600));
  for (const IniFile& file : {FtpSettings(), MainSettings()})
    if (GetPathKind(file.Path()) == PathKind::File) EditFile(file.Path());
}

void OpenInterpreter() {
  ShowExecError(PanelHost(), OpenTerminal(LocalFolderOf(Active())));
}

// The command line, and what else is typed into the window
void AddLineCommands(Subsystem& door, TZARVANE& window, UserInput& input) {
  const auto addPath = [&](const UserCommand&) {
    const std::string path = Active().AppendTreeCursorDir(GetPanelPathUrl(ActivePanel()));
    TypeIntoCommandLine(window, WordForCommandLine(path));
  };
  door.Add({
      {cm_CommandLineClear, [&](const UserCommand&) { SetCommandLine(window, {}); }},
      {cm_CommandLineNext, [&](const UserCommand&) { StepCommandHistory(window, true); }},
      {cm_CommandLinePrevious, [&](const UserCommand&) { StepCommandHistory(window, false); }},
      {cm_CommandLineAddPath, addPath},
      {cm_ChangePath, [&](const UserCommand&) { window.Paths->EditPath(ActivePanel()); }},
      {cm_QuickSearch, [&](const UserCommand&) { input.Keys.OpenQuickSearch(); }},
  });
  door.fileCalls.push_back(
      {FileCall::RenameInPlace, [&](const FileOrder& order) { input.Renaming.Open(order.side); }});
  door.closing = [&] { input.CommandLine.SaveHistory(); };
}

void AddSelectionCommands(Subsystem& door, TZARVANE& window) {
  door.AddForPanels(cm_ActiveDefineOwnMask, [&](Side side, const UserCommand&) { AskOwnMask(window, side); });
  door.Add({
      {cm_ExpandSelection, [&](const UserCommand&) { SelectByAskedMask(window, true); }},
      {cm_ShrinkSelection, [&](const UserCommand&) { SelectByAskedMask(window, false); }},
      {cm_CopyNames, [](const UserCommand&) { CopyNames(NameList::Names); }},
      {cm_CopyNamesWithPath, [](const UserCommand&) { CopyNames(NameList::Paths); }},
      {cm_CopyNamesWithNetPath, [](const UserCommand&) { CopyNames(NameList::NetworkPaths); }},
      {cm_CopySourceDirName, [](const UserCommand&) { ToClipboard(PanelPathAsText(Active())); }},
      {cm_CopyTargetDirName,
       [](const UserCommand&) { ToClipboard(PanelPathAsText(Panel(Other(ActivePanel())))); }},
      {cm_SaveSelectionToFile, [&](const UserCommand&) { SaveSelection(window); }},
      {cm_LoadSelectionFromFile, [&](const UserCommand&) { LoadSelection(window); }},
      {cm_LoadSelectionFromClipboard, [](const UserCommand&) { SelectFromClipboard(); }},
  });
}

void AddLayoutCommands(Subsystem& door, TZARVANE& window) {
  for (const int number : kNamedCommands)
    if (const LayoutSwitch* which = LayoutSwitchOf(number))
      door.Add({{number, [&window, which](const UserCommand&) { ToggleLayoutSwitch(window, *which); }}});
  const auto save = [&](const UserCommand& command) {
    IniFile::Batch batch(MainSettings());
    window.SavePosition();
    if (command.number == cm_SaveSettings) SavePanelSettings(true);
    TellIfUnsaved(batch.Write());
  };
  door.Add({
      {kPressDriveButton, [&](const UserCommand& command) { PressDriveButton(window, command.argument); }},
      {cm_SaveSettings, save},
      {cm_PanelsVertical, [&](const UserCommand&) { ToggleVertical(window); },
       [] { return CurrentSettings()->panelsVertical; }},
      {cm_PanelsEqualSize, [&](const UserCommand&) { window.SetDivider(500); }},
      {cm_SavePosition, save},
      {cm_Minimize, [&](const UserCommand&) { MinimizeMainWindow(); }},
      {cm_Maximize, [&](const UserCommand&) { window.showMaximized(); }},
      {cm_Restore, [&](const UserCommand&) { window.showNormal(); }},
      {cm_FocusLeft, [&](const UserCommand&) { window.FocusPanel(kLeft); }},
      {cm_FocusRight, [&](const UserCommand&) { window.FocusPanel(kRight); }},
      {cm_Exit, [&](const UserCommand&) { window.close(); }},
  });
}

void AddMenuCommands(Subsystem& door, TZARVANE& window, PanelEvents& events) {
  const auto popup = [&](const Run& show) -> Run {
    return [&events, show](const UserCommand& command) {
      show(command);
      events.PopupClosed();
    };
  };
  door.AddForPanels(cm_ActiveDrives, [&](Side side, const UserCommand&) { events.DropDownDrives(side); });
  door.Add({
      {cm_DirectoryHotlist, popup([&](const UserCommand& command) {
         ShowHotlistMenu(window, static_cast<MenuPlace>(command.argument));
       })},
      {cm_HistoryList, popup([&](const UserCommand& command) {
         ShowHistoryMenu(window, static_cast<MenuPlace>(command.argument));
       })},
      {cm_ContextMenu, popup([&](const UserCommand&) { ShowEntryMenuAtCursor(window); })},
  });
  const auto runEntry = [&window](const UserCommand& command) {
    window.Menu->RunStartEntry(command.number - kFirstStartEntry + 1, command.modifiers);
  };
  for (int number = kFirstStartEntry; number <= kLastStartEntry; ++number) door.Add({{number, runEntry}});
}

}  // namespace

Subsystem WindowCommands(TZARVANE& window, UserInput& input) {
  Subsystem door;
  AddLineCommands(door, window, input);
  AddSelectionCommands(door, window);
  AddLayoutCommands(door, window);
  AddMenuCommands(door, window, input.Events);
  door.Add({
      {cm_ChangeStartMenu,
       [&](const UserCommand&) {
         if (EditStartMenu(&window)) input.ReadUserMenu();
       }},
      {cm_Open,
       [](const UserCommand& command) { OpenCursorItem(ActivePanel(), {.modifiers = command.modifiers}); }},
      {cm_DirectoryTree, [&](const UserCommand&) { AskFolder(window); }},
      {cm_CommandInterpreter, [](const UserCommand&) { OpenInterpreter(); }},
      {cm_EditSettingsFiles, [](const UserCommand&) { EditSettingsFiles(); }},
      {cm_HelpContents, [&](const UserCommand&) { ShowHelp(0, &window); }},
      {cm_HelpKeyboard, [&](const UserCommand&) { ShowHelp(kKeyboardHelp, &window); }},
      {cm_ButtonBarEditor, [&](const UserCommand&) { window.ButtonBar->Configure(); }},
      {cm_OpenAsDirectory, [](const UserCommand& command) { EnterCursorArchive(command.modifiers); }},
  });
  return door;
}
