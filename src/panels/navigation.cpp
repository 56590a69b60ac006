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
  std::function<bool(Side side)> mayLeave;
};
Rules& CurrentRules() {
  static Rules rules;
  return rules;
}

bool IsTree(Side side) {
  return Panel(side).view == PanelView::Tree;
}
bool ShowsPlace(Side side) {
  return Panel(side).listKind == PanelListKind::Location;
}

// The other panel first, which must not lead this one again.
void LeadOther(Side side, void (*go)(Side)) {
  if (!SyncDirChanges() || IsTree(Other(side))) return;
  SetSyncDirChanges(false);
  go(Other(side));
  SetSyncDirChanges(true);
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

Wanted PlaceUnderCursor(Side side) {
  const PanelState& panel = Panel(side);
  const tfileitem* item = panel.CursorItem();
  if (IsTree(side)) return {{.path = panel.AppendTreeCursorDir(panel.GetPanelDir())}, {}};
  if (side != ActivePanel() || !item || item->IsParent())
    return {ShowsPlace(side) ? panel.location : Location{}, {}};
  std::string path = PathOfEntry(panel, *item);
  if (item->IsDir()) return {panel.location.Child(item->Name), {}};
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

void SetMayLeavePlace(std::function<bool(Side side)> ask) {
  CurrentRules().mayLeave = std::move(ask);
}
bool MayLeavePlace(Side side) {
  return !CurrentRules().mayLeave || CurrentRules().mayLeave(side);
}

void GoToRoot(Side side) {
  PanelState& panel = Panel(side);
  if (IsTree(side)) {
    panel.rows.SetCursor(0);
    LoadPanelPath(Other(side), {.path = std::string(CutToRoot(panel.GetPanelPath()))});
    return;
  }
  if (!MayLeavePlace(side)) return;
  LeadOther(side, GoToRoot);
  if (!ShowsPlace(side)) {
    BackToFiles(panel);
    LoadPanelPath(side, {.path = std::string(CutToRoot(panel.GetLocalDir()))});
    return;
  }
  LoadPanelPath(side, panel.location.Root());
}

void GoToParent(Side side) {
  if (IsTree(side)) return PanelHost().Beep(BeepKind::Default);
  if (!MayLeavePlace(side)) return;
  LeadOther(side, GoToParent);
  OpenParent(side);
}

void OpenParent(Side side) {
  PanelState& panel = Panel(side);
  if (!ShowsPlace(side)) {
    SetActivePanel(side);
    return RereadCurrentPanel();
  }
  const Location parent = panel.location.Parent();
  if (parent.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  panel.cursorNameAfterReread = LastPartOf(panel.location);
  LoadPanelPath(side, parent);
}

void ChooseDrive(Side side, char letter) {
  PanelState& panel = Panel(side);
  BackToFiles(panel);
  panel.infoText.clear();
  LoadPanelPath(side, {.path = std::string(1, letter) + ":"});
}

void ToggleBranchView(Side side) {
  PanelState& panel = Panel(side);
  if (IsTree(side)) return PanelHost().Beep(BeepKind::Default);
  LoadPanelPath(side, Location(panel.location), {.branchView = !panel.branchView});
}

void TargetEqualsSource() {
  const Side side = ActivePanel();
  Location place = Panel(side).location;
  if (place.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  if (IsTree(side)) place.path = CutToRoot(place.path);
  BackToFiles(Panel(Other(side)));
  LoadPanelPath(Other(side), place, {.keepPosition = true});
}

void ExchangePanels() {
  struct Shown {
    Location place;
    bool branchView;
    PanelPosition position;
    std::vector<std::string> selected;
  } shown[2];
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    if (IsTree(side) || panel.location.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
    shown[side] = {panel.location, panel.branchView, panel.SavePanelPosition(), panel.SelectedNames()};
  }
  for (const Side side : kSides) {
    const Shown& wanted = shown[Other(side)];
    BackToFiles(Panel(side));
    LoadPanelPath(side, wanted.place, {.branchView = wanted.branchView});
    if (Panel(side).location != wanted.place) continue;
    Panel(side).SelectNames(wanted.selected);
    Panel(side).RestorePanelPosition(wanted.position);
  }
}

void OpenInOtherPanel(Side source) {
  const Side side = Other(source);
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
