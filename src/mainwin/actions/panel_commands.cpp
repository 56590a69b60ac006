#include "mainwin/actions/panel_commands.h"

#include "commands/commands.h"
#include "commands/file_keys.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "mainwin/actions/edit_file.h"
#include "mainwin/actions/open_item.h"
#include "panels/load.h"
#include "panels/loaders.h"
#include "panels/navigation.h"
#include "panels/selection.h"
#include "panels/tree_panel.h"

namespace {

PanelState& Active() {
  return Panel(ActivePanel());
}

void Change(const std::function<void(Settings&)>& change) {
  TellIfUnsaved(ChangeSettings(change));
}

// Views, filters and sorting, by the last two digits of their numbers.

// A tree gives way to the list of the folder under its cursor.
template <ViewSwitch (*Switch)(PanelState&)>
void SwitchView(int side, const UserCommand&) {
  PanelState& panel = Panel(side);
  const bool tree = panel.view == PanelView::Tree;
  const std::string folder = panel.AppendTreeCursorDir(panel.GetPanelDir());
  const ViewSwitch done = Switch(panel);
  if (tree && done.load)
    LoadPanelPath(side, {.path = folder});
  else
    FinishSwitch(side, done);
}

void ShowTree(int side, const UserCommand&) {
  if (!Loaders().tree) return ShowNotSupported(PanelHost());
  FinishSwitch(side, ShowTreeView(Panel(side), Panel(side ^ 1)));
  ShowPathInTreePanel(Panel(side ^ 1).GetPanelDir(), side);
}

template <void (*Filter)(PanelState&)>
void ShowFiltered(int side, const UserCommand&) {
  Filter(Panel(side));
  RereadPanel(side);
}

template <SortType type>
void SortBy(int side, const UserCommand&) {
  Panel(side).SortPanelByColumn(type);
}

void ReverseOrder(int side, const UserCommand&) {
  Panel(side).sortDescending = !Panel(side).sortDescending;
  Panel(side).Resort();
}

constexpr struct {
  int action;
  void (*run)(int side, const UserCommand& command);
} kPanelActions[] = {
    {0, SwitchView<ToggleCommentsView>},
    {1, SwitchView<ShowBriefView>},
    {2, SwitchView<ShowFullView>},
    {3, ShowTree},
    {11, ShowFiltered<ShowProgramFiles>},
    {12, ShowFiltered<ShowAllFiles>},
    {13, ShowFiltered<ShowOwnMaskFiles>},
    {21, SortBy<kSortName>},
    {22, SortBy<kSortExtension>},
    {23, SortBy<kSortSize>},
    {24, SortBy<kSortDate>},
    {25, SortBy<kSortUnsorted>},
    {30, ReverseOrder},
};

// Settings that change what both panels show

void ToggleHidden() {
  Change([](Settings& settings) { settings.showHiddenSystem = !settings.showHiddenSystem; });
  for (const int side : {1, 0}) RereadPanel(side);
}

void ToggleDirsByName() {
  Change([](Settings& settings) { settings.sortDirsByName = !settings.sortDirsByName; });
  for (const int side : {1, 0}) Panel(side).Resort();
}

void ToggleSmallNames() {
  Change([](Settings& settings) { settings.small83Names = !settings.small83Names; });
  for (const int side : {1, 0}) {
    Panel(side).rows.AllChanged();
    if (Panel(side).placeChanged) Panel(side).placeChanged();
  }
}

void SelectSameExtension(bool on) {
  if (Active().CursorItem() && SelectByExtension(Active(), on) == 0) TellNoMatches();
}

void PrintFile(const UserCommand&) {
  const PlaceKind place = Active().location.Kind();
  if (place == PlaceKind::Connection || place == PlaceKind::Plugin) return ShowNotSupported(PanelHost());
  const tfileitem* item = Active().CursorItem();
  if (item && !item->IsDir()) return PrintFileByAssociation(item->Name);
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box({.text = LoadLangString(51), .icon = BoxIcon::Information});
}

// Renaming one entry happens in its row, several are moved.
void Rename(const UserCommand& command) {
  if (Active().Count() > 1) return RunTransfer(FileWay::Move, true, command.modifiers);
  RunFileKey(FileKey::Move, {.shift = true});
}

constexpr struct {
  int number;
  void (*run)(const UserCommand& command);
} kCommands[] = {
    {504, PrintFile},
    {523, [](const UserCommand&) { SelectAllFiles(Active()); }},
    {524, [](const UserCommand&) { UnselectAllFiles(Active()); }},
    {525, [](const UserCommand&) { InvertSelection(Active()); }},
    {527, [](const UserCommand&) { SelectSameExtension(true); }},
    {528, [](const UserCommand&) { SelectSameExtension(false); }},
    {529, [](const UserCommand&) { Active().RestoreRememberedSelection(); }},
    {530, [](const UserCommand&) { Active().RememberSelection(); }},
    {531, [](const UserCommand&) { ExchangePanels(); }},
    {532, [](const UserCommand&) { TargetEqualsSource(); }},
    {540, [](const UserCommand&) { RereadCurrentPanel(); }},
    {570, [](const UserCommand&) { GoInDirHistory(-1); }},
    {571, [](const UserCommand&) { GoInDirHistory(1); }},
    {904, [](const UserCommand& command) { command.modifiers.shift ? EditNamedFile() : EditCursorFile(); }},
    {905, [](const UserCommand& command) { RunFileKey(FileKey::Copy, command.modifiers); }},
    {906, [](const UserCommand& command) { RunFileKey(FileKey::Move, command.modifiers); }},
    {907, [](const UserCommand& command) { RunFileKey(FileKey::NewFolder, command.modifiers); }},
    {908,
     [](const UserCommand& command) {
       RunFileKey(FileKey::Delete, command.modifiers, static_cast<int>(command.argument));
     }},
    {1002, Rename},
    {1004, [](const UserCommand& command) { RunTransfer(FileWay::Link, false, command.modifiers); }},
    {2001, [](const UserCommand&) { GoToRoot(ActivePanel()); }},
    {2002, [](const UserCommand&) { GoToParent(ActivePanel()); }},
    {2011, [](const UserCommand&) { ToggleHidden(); }},
    {2012, [](const UserCommand&) { ToggleDirsByName(); }},
    {2013, [](const UserCommand&) { ToggleSmallNames(); }},
    {2014, [](const UserCommand&) { CountAllFolders(ActivePanel()); }},
    {2023, [](const UserCommand&) { Active().ShowOnlySelected(); }},
    {2024, [](const UserCommand&) { OpenInOtherPanel(0); }},
    {2025, [](const UserCommand&) { OpenInOtherPanel(1); }},
    {2026, [](const UserCommand&) { ToggleBranchView(ActivePanel()); }},
    {2600, [](const UserCommand&) { SetSyncDirChanges(!SyncDirChanges()); }},
    {3100, [](const UserCommand&) { RunFileKey(FileKey::Copy, {.shift = true}); }},
    {3101, [](const UserCommand& command) { RunTransfer(FileWay::Copy, false, command.modifiers); }},
};

}  // namespace

void SetPanelCommands() {
  for (const auto& each : kPanelActions) SetPanelCommand(each.action, each.run);
  for (const auto& each : kCommands) SetCommand(each.number, each.run);
}

void FinishSwitch(int side, const ViewSwitch& done) {
  if (done.refused) return PanelHost().Beep(BeepKind::Default);
  if (done.load) RereadPanel(side);
}

void TellNoMatches() {
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box({.text = LoadLangString(17), .icon = BoxIcon::Information});
}

void TellIfUnsaved(IoError error) {
  if (error != 0) PanelHost().Box({.text = FormatText(65, MainSettings().Path()), .icon = BoxIcon::Error});
}

void RereadPlaces() {
  int flags = 0;
  for (const int side : {0, 1})
    if (Panel(side).listKind == PanelListKind::Location) flags |= side == 1 ? kRereadLeft : kRereadRight;
  if (flags) PanelHost().Tell({.id = UM_REREADPANELS, .a = flags});
}
