#include "panels/navigation.h"

#include <algorithm>
#include <utility>

#include "foundation/text/path_text.h"
#include "panels/load.h"
#include "panels/model/archive_ext.h"
#include "panels/model/panel_state.h"

namespace {

constexpr int kRowsAbove = 4;  // of a found file that the other panel shows

struct Rules {
  bool syncDirChanges = false;
  std::function<bool(int side)> mayLeave;
};
Rules& CurrentRules() {
  static Rules rules;
  return rules;
}

bool IsTree(int side) {
  return Panel(side).view == PanelView::Tree;
}
bool ShowsPlace(int side) {
  return Panel(side).listKind == PanelListKind::Location;
}

// The other panel first, which must not lead this one again.
void LeadOther(int side, void (*go)(int)) {
  if (!SyncDirChanges() || IsTree(side ^ 1)) return;
  SetSyncDirChanges(false);
  go(side ^ 1);
  SetSyncDirChanges(true);
}

std::string_view WithoutLastPart(std::string_view path, char delimiter) {
  while (path.ends_with(delimiter)) path.remove_suffix(1);
  const std::size_t end = path.rfind(delimiter);
  return path.substr(0, end == path.npos ? 0 : end + 1);
}

// Nothing above a root.
Location ParentOf(const Location& place) {
  if (place.IsArchive()) {
    const std::string_view folder = place.ArchiveFolder();
    if (folder.empty()) return {.path = place.Dir()};
    return InArchive(place.ArchiveFile(), WithoutLastPart(folder, '\\'), place.archiveType);
  }
  if (place.Kind() == PlaceKind::Shell) return {};
  const char delimiter = place.Kind() == PlaceKind::Connection ? '/' : '\\';
  const std::string path = place.FullPath();
  const std::size_t root = place.Kind() == PlaceKind::Connection ? 3 : CutToRoot(path).size();
  if (path.size() <= root) return {};
  Location parent = place;
  parent.path = WithoutLastPart(path, delimiter);
  return parent;
}

std::string LastPartOf(const Location& place) {
  const std::string path = place.FullPath();
  return std::string(NameOf(DelPathDelim(path)));
}

// What the other panel shall show, and the file there that gets the cursor.
struct Wanted {
  Location place;
  std::string file;
};

Wanted PlaceUnderCursor(int side) {
  const PanelState& panel = Panel(side);
  const tfileitem* item = panel.CursorItem();
  if (IsTree(side)) return {{.path = panel.AppendTreeCursorDir(panel.GetPanelDir())}, {}};
  if (side != ActivePanel() || !item || item->IsParent())
    return {ShowsPlace(side) ? panel.location : Location{}, {}};
  std::string path = PathOfEntry(panel, *item);
  if (item->IsDir() && panel.location.IsArchive()) {
    const std::string folder = panel.GetPanelFullPath().substr(panel.location.archiveLength) + item->Name;
    return {InArchive(panel.location.ArchiveFile(), folder.substr(1), panel.location.archiveType), {}};
  }
  if (item->IsDir()) {
    Location place = panel.location;
    place.path = std::move(path);
    return {place, {}};
  }
  if (!ShowsPlace(side)) return {{.path = std::string(FolderOf(path))}, std::string(NameOf(path))};
  if (panel.location.Kind() == PlaceKind::Folder && IsArchiveExt(item->GetExt(), true))
    return {{.path = std::move(path)}, {}};
  return {panel.location, {}};
}

void BackToFiles(PanelState& panel) {
  if (panel.view != PanelView::Tree && panel.listKind == PanelListKind::Location) return;
  panel.view = panel.savedView;
  panel.listKind = PanelListKind::Location;
  panel.listing = Listing::Changed;
}

}  // namespace

bool SyncDirChanges() {
  return CurrentRules().syncDirChanges;
}
void SetSyncDirChanges(bool on) {
  CurrentRules().syncDirChanges = on;
}

void SetMayLeavePlace(std::function<bool(int side)> ask) {
  CurrentRules().mayLeave = std::move(ask);
}
bool MayLeavePlace(int side) {
  return !CurrentRules().mayLeave || CurrentRules().mayLeave(side);
}

void GoToRoot(int side) {
  PanelState& panel = Panel(side);
  if (IsTree(side)) {
    panel.rows.SetCursor(0);
    LoadPanelPath(side ^ 1, {.path = std::string(CutToRoot(panel.GetPanelPath()))});
    return;
  }
  if (!MayLeavePlace(side)) return;
  LeadOther(side, GoToRoot);
  if (!ShowsPlace(side)) {
    BackToFiles(panel);
    LoadPanelPath(side, {.path = std::string(CutToRoot(panel.GetLocalDir()))});
    return;
  }
  Location root = panel.location;
  if (root.Kind() == PlaceKind::Connection)
    root.path = root.path.substr(0, 2) + "/";
  else
    root = {.path = std::string(CutToRoot(panel.GetPanelDir()))};
  LoadPanelPath(side, root);
}

void GoToParent(int side) {
  if (IsTree(side)) return PanelHost().Beep(BeepKind::Default);
  if (!MayLeavePlace(side)) return;
  LeadOther(side, GoToParent);
  OpenParent(side);
}

void OpenParent(int side) {
  PanelState& panel = Panel(side);
  if (!ShowsPlace(side)) {
    SetActivePanel(side);
    return RereadCurrentPanel();
  }
  const Location parent = ParentOf(panel.location);
  if (parent.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  panel.cursorNameAfterReread = LastPartOf(panel.location);
  LoadPanelPath(side, parent);
}

void ChooseDrive(int side, char letter) {
  PanelState& panel = Panel(side);
  BackToFiles(panel);
  panel.infoText.clear();
  LoadPanelPath(side, {.path = std::string(1, letter) + ":"});
}

void ToggleBranchView(int side) {
  PanelState& panel = Panel(side);
  if (IsTree(side)) return PanelHost().Beep(BeepKind::Default);
  LoadPanelPath(side, Location(panel.location), {.branchView = !panel.branchView});
}

void TargetEqualsSource() {
  const int side = ActivePanel();
  Location place = Panel(side).location;
  if (place.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  if (IsTree(side)) place.path = CutToRoot(place.path);
  BackToFiles(Panel(side ^ 1));
  LoadPanelPath(side ^ 1, place, {.keepPosition = true});
}

void ExchangePanels() {
  struct Shown {
    Location place;
    bool branchView;
    PanelPosition position;
    std::vector<std::string> selected;
  } shown[2];
  for (const int side : {0, 1}) {
    const PanelState& panel = Panel(side);
    if (IsTree(side) || panel.location.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
    shown[side] = {panel.location, panel.branchView, panel.SavePanelPosition(), panel.SelectedNames()};
  }
  for (const int side : {1, 0}) {
    const Shown& wanted = shown[side ^ 1];
    BackToFiles(Panel(side));
    LoadPanelPath(side, wanted.place, {.branchView = wanted.branchView});
    if (Panel(side).location != wanted.place) continue;
    Panel(side).SelectNames(wanted.selected);
    Panel(side).RestorePanelPosition(wanted.position);
  }
}

void OpenInOtherPanel(int source) {
  const int side = source ^ 1;
  const Wanted wanted = PlaceUnderCursor(source);
  if (IsTree(side) || wanted.place.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  PanelState& target = Panel(side);
  BackToFiles(target);
  LoadPanelPath(side, wanted.place);
  const int row = wanted.file.empty() ? -1 : target.List().FindItemExact(wanted.file);
  if (row < 0) return;
  target.SetAll(false);
  target.rows.SetTop(std::max(row - kRowsAbove, 0));
  target.rows.SetCursor(row);
  target.Set(row, row, true);
}
