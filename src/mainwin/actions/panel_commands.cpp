#include "mainwin/actions/panel_commands.h"

#include "commands/commands.h"
#include "commands/file_keys.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "mainwin/actions/edit_file.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/viewing/covered_panel.h"
#include "panels/compare_panels.h"
#include "panels/folder_sizes.h"
#include "panels/load.h"
#include "panels/model/shell_place.h"
#include "panels/navigation.h"
#include "panels/selection.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tree/tree_panel.h"
#include "panels/write_errors.h"
#include "platform/files/changing.h"

namespace {

PanelState& Active() {
  return Panel(ActivePanel());
}

void Change(const std::function<void(Settings&)>& change) {
  TellIfUnsaved(ChangeSettings(change));
}

// Views, filters and sorting

// A tree gives way to the list of the folder under its cursor.
template <ViewSwitch (*Switch)(PanelState&)>
void SwitchView(Side side, const UserCommand&) {
  UncoverPanel(side);
  PanelState& panel = Panel(side);
  const bool tree = panel.view == PanelView::Tree;
  const std::string folder = panel.AppendTreeCursorDir(panel.GetPanelDir());
  const ViewSwitch done = Switch(panel);
  if (tree && done.load)
    LoadPanelPath(side, {.path = folder});
  else
    FinishSwitch(side, done);
}

void ShowTree(Side side, const UserCommand&) {
  UncoverPanel(side);
  FinishSwitch(side, ShowTreeView(Panel(side), Panel(Other(side))));
  ShowPathInTreePanel(Panel(Other(side)).GetPanelDir(), side);
}

template <void (*Filter)(PanelState&)>
void ShowFiltered(Side side, const UserCommand&) {
  Filter(Panel(side));
  RereadPanel(side);
}

template <SortType type>
void SortBy(Side side, const UserCommand&) {
  Panel(side).SortPanelByColumn(type);
}

void ReverseOrder(Side side, const UserCommand&) {
  Panel(side).sortDescending = !Panel(side).sortDescending;
  Panel(side).Resort();
}

// What the menus mark

bool IsCovered(const PanelState& panel) {
  return CoveredSide() && &panel == &Panel(*CoveredSide());
}
template <PanelView view>
bool Shows(const PanelState& panel) {
  return panel.view == view && !panel.commentsView && !IsCovered(panel);
}
template <PanelFilter filter>
bool Filters(const PanelState& panel) {
  return panel.filter == filter;
}
template <SortType type>
bool Sorts(const PanelState& panel) {
  return panel.sortType == type;
}

constexpr struct {
  int forActive;
  void (*run)(Side side, const UserCommand& command);
  bool (*mark)(const PanelState& panel);
} kPanelActions[] = {
    {cm_ActiveComments, SwitchView<ToggleCommentsView>,
     [](const PanelState& panel) { return panel.commentsView && !IsCovered(panel); }},
    {cm_ActiveBrief, SwitchView<ShowBriefView>, Shows<PanelView::Brief>},
    {cm_ActiveFull, SwitchView<ShowFullView>, Shows<PanelView::Full>},
    {cm_ActiveTree, ShowTree, Shows<PanelView::Tree>},
    {cm_ActivePrograms, ShowFiltered<ShowProgramFiles>, Filters<PanelFilter::Programs>},
    {cm_ActiveAllFiles, ShowFiltered<ShowAllFiles>, Filters<PanelFilter::All>},
    {cm_ActiveOwnMask, ShowFiltered<ShowOwnMaskFiles>, Filters<PanelFilter::Own>},
    {cm_ActiveByName, SortBy<kSortName>, Sorts<kSortName>},
    {cm_ActiveByExtension, SortBy<kSortExtension>, Sorts<kSortExtension>},
    {cm_ActiveBySize, SortBy<kSortSize>, Sorts<kSortSize>},
    {cm_ActiveByDate, SortBy<kSortDate>, Sorts<kSortDate>},
    {cm_ActiveUnsorted, SortBy<kSortUnsorted>, Sorts<kSortUnsorted>},
    {cm_ActiveReversed, ReverseOrder, [](const PanelState& panel) { return panel.sortDescending; }},
};

// Settings that change what both panels show

void ToggleHidden() {
  Change([](Settings& settings) { settings.showHiddenSystem = !settings.showHiddenSystem; });
  for (const Side side : kSides) RereadPanel(side);
}

void ToggleDirsByName() {
  Change([](Settings& settings) { settings.sortDirsByName = !settings.sortDirsByName; });
  for (const Side side : kSides) Panel(side).Resort();
}

void ToggleSmallNames() {
  Change([](Settings& settings) { settings.small83Names = !settings.small83Names; });
  for (const Side side : kSides) {
    Panel(side).rows.AllChanged();
    Panel(side).placeChanged.Notify();
  }
}

void SelectSameExtension(bool on) {
  if (Active().CursorItem() && SelectByExtension(Active(), on) == 0) TellNoMatches();
}

void PrintFile(const UserCommand&) {
  const PlaceKind place = Active().location.Kind();
  if (place == PlaceKind::Connection || place == PlaceKind::Plugin) return ShowNotSupported(PanelHost());
  const tfileitem* item = Active().CursorItem();
  if (item && !item->IsDir()) return PrintFileByAssociation(WithRealPath(*item).Name);
  TellNoFilesSelected();
}

void UnloadPlugins(const UserCommand&) {
  for (const Subsystem& subsystem : Subsystems())
    if (subsystem.unloadPlugins) subsystem.unloadPlugins();
}

// Renaming one entry happens in its row, several are moved.
void Rename(const UserCommand& command) {
  if (Active().SelectedCount() > 1) return RunTransfer(OperationKind::Move, true, command.modifiers);
  RunFileKey(FileKey::Move, {.shift = true});
}

constexpr struct {
  int number;
  void (*run)(const UserCommand& command);
  bool (*mark)() = nullptr;
} kCommands[] = {
    {cm_Print, PrintFile},
    {cm_SelectAll, [](const UserCommand&) { SelectAllFiles(Active()); }},
    {cm_UnselectAll, [](const UserCommand&) { UnselectAllFiles(Active()); }},
    {cm_InvertSelection, [](const UserCommand&) { InvertSelection(Active()); }},
    {cm_SelectSameExtension, [](const UserCommand&) { SelectSameExtension(true); }},
    {cm_UnselectSameExtension, [](const UserCommand&) { SelectSameExtension(false); }},
    {cm_RestoreSelection, [](const UserCommand&) { Active().RestoreRememberedSelection(); }},
    {cm_RememberSelection, [](const UserCommand&) { Active().RememberSelection(); }},
    {cm_CompareDirectories, [](const UserCommand&) { CompareDirsSelect(); }},
    {cm_MarkNewerHideEqual, [](const UserCommand&) { CompareDirsHideEqual(); }},
    {cm_ExchangePanels, [](const UserCommand&) { ExchangePanels(); }},
    {cm_TargetEqualsSource, [](const UserCommand&) { TargetEqualsSource(); }},
    {cm_ReReadPanel, [](const UserCommand&) { RereadCurrentPanel(); }},
    {cm_HistoryBack, [](const UserCommand&) { GoInDirHistory(-1); }},
    {cm_HistoryForward, [](const UserCommand&) { GoInDirHistory(1); }},
    {cm_Edit,
     [](const UserCommand& command) { command.modifiers.shift ? EditNamedFile() : EditCursorFile(); }},
    {cm_Copy, [](const UserCommand& command) { RunFileKey(FileKey::Copy, command.modifiers); }},
    {cm_Move, [](const UserCommand& command) { RunFileKey(FileKey::Move, command.modifiers); }},
    {cm_NewDirectory, [](const UserCommand& command) { RunFileKey(FileKey::NewFolder, command.modifiers); }},
    {cm_Delete,
     [](const UserCommand& command) {
       RunFileKey(FileKey::Delete, command.modifiers, static_cast<int>(command.argument));
     }},
    {cm_Rename, Rename},
    {cm_CreateShortcut,
     [](const UserCommand& command) { RunTransfer(OperationKind::Link, false, command.modifiers); }},
    {cm_RootDirectory, [](const UserCommand&) { GoToRoot(ActivePanel()); }},
    {cm_ParentDirectory, [](const UserCommand&) { GoToParent(ActivePanel()); }},
    {cm_HiddenSystemFiles, [](const UserCommand&) { ToggleHidden(); },
     [] { return CurrentSettings()->showHiddenSystem; }},
    {cm_DirsAlwaysByName, [](const UserCommand&) { ToggleDirsByName(); },
     [] { return CurrentSettings()->sortDirsByName; }},
    {cm_Old83NamesLowerCase, [](const UserCommand&) { ToggleSmallNames(); },
     [] { return CurrentSettings()->small83Names; }},
    {cm_SizesOfAllDirs, [](const UserCommand&) { CountAllFolders(ActivePanel()); }},
    {cm_ShowOnlySelected, [](const UserCommand&) { Active().ShowOnlySelected(); }},
    {cm_ShowInLeftPanel, [](const UserCommand&) { OpenInOtherPanel(kRight); }},
    {cm_ShowInRightPanel, [](const UserCommand&) { OpenInOtherPanel(kLeft); }},
    {cm_BranchView, [](const UserCommand&) { ToggleBranchView(ActivePanel()); },
     [] { return Active().branchView; }},
    {cm_UnloadPlugIns, UnloadPlugins},
    {cm_SynchronousDirectoryChanges, [](const UserCommand&) { SetSyncDirChanges(!SyncDirChanges()); },
     SyncDirChanges},
    {cm_CopyInPanel, [](const UserCommand&) { RunFileKey(FileKey::Copy, {.shift = true}); }},
    {cm_CopyToOtherPanel,
     [](const UserCommand& command) { RunTransfer(OperationKind::Copy, false, command.modifiers); }},
};

}  // namespace

Subsystem PanelCommands() {
  Subsystem panels;
  for (const auto& each : kPanelActions) panels.AddForPanels(each.forActive, each.run, each.mark);
  for (const auto& each : kCommands) {
    panels.commands.push_back({each.number, each.run});
    if (each.mark) panels.commands.back().mark = each.mark;
  }
  return panels;
}

void FinishSwitch(Side side, const ViewSwitch& done) {
  if (done.refused) return PanelHost().Beep(BeepKind::Default);
  if (!done.load) return;
  PanelState& panel = Panel(side);
  panel.listKind = PanelListKind::Location;
  RereadPanel(side);
}

void TellNoMatches() {
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box({.text = LoadLangString(text::kNoMatchesFound), .icon = BoxIcon::Information});
}

void TellNoFilesSelected() {
  PanelHost().Beep(BeepKind::Default);
  PanelHost().Box({.text = LoadLangString(text::kNoFilesSelected), .icon = BoxIcon::Information});
}

void TellIfUnsaved(IoError error) {
  TellIfUnwritten(error, MainSettings().Path());
}
