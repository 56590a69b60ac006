#include "panels/navigation.h"

#include <algorithm>
#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/text/url_text.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/model/shell_place.h"
#include "panels/model/view_mode.h"
#include "panels/place_provider.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tree/tree_panel.h"

namespace {

constexpr int kRowsAbove = 4;  // of a found file that the other panel shows

bool syncDirChanges = false;

bool IsTree(Side side) {
  return Panel(side).view == PanelView::Tree;
}
bool ShowsPlace(Side side) {
  return Panel(side).listKind == PanelListKind::Location;
}

// Does the same in the other panel. The switch is off meanwhile: else that one would lead this one again.
void LeadOther(Side side, void (*go)(Side)) {
  if (!SyncDirChanges() || IsTree(Other(side))) return;
  SetSyncDirChanges(false);
  go(Other(side));
  SetSyncDirChanges(true);
}

// As the list of its parent has it.
std::string NameInParent(const Location& place) {
  if (!place.ArchiveFolder().empty()) return std::string(place.ArchiveFolder());
  const std::string path = place.FullPath();
  return std::string(NameOf(DelPathDelim(path)));
}

// Where a row leads, as far as the list tells it without a look at the disk.
struct ListedTarget {
  RowTarget target;
  std::string fileToProbe = {};  // when this file is an archive, the row leads into it instead
};

ListedTarget TargetInList(Side side, int row) {
  const PanelState& panel = Panel(side);
  const RowTarget here{panel.location, {}};
  if (!panel.IsValidPanelItem(row)) return {here};
  const tfileitem& item = panel.List()[row];
  if (item.IsParent() || item.IsTreeRoot()) return {here};
  if (item.IsDir() && !IdListOf(item).empty()) return {{{.path = std::string(IdListOf(item))}, {}}};
  if (item.IsDir()) return {{panel.location.Child(item.Name), {}}};
  const std::string path = PathOfEntry(panel, item);
  if (!ShowsPlace(side)) return {{{.path = std::string(FolderOf(path))}, std::string(NameOf(path))}};
  return {panel.branchView ? RowTarget{panel.location.Child(item.Name).Parent(), {}} : here,
          panel.location.Kind() == PlaceKind::Folder ? path : ""};
}

}  // namespace

std::vector<RowTarget> PlacesOfEntries(Side side, const std::vector<int>& rows) {
  std::vector<ListedTarget> listed;
  for (const int row : rows) listed.push_back(TargetInList(side, row));
  const bool probes = std::ranges::any_of(listed, [](const auto& each) { return !each.fileToProbe.empty(); });
  const auto resolve = [listed = std::move(listed)](Progress& progress, OperationHost&) {
    std::vector<RowTarget> targets;
    for (const auto& [target, file] : listed) {
      if (!progress.GoOn()) break;
      targets.push_back(!file.empty() && RecognisePlace(file) ? RowTarget{{.path = file}, {}} : target);
    }
    return targets;
  };
  if (probes) return AwaitForPanel(resolve).value_or(std::vector<RowTarget>());
  Progress atOnce;
  return resolve(atOnce, PanelHost());
}

RowTarget PlaceOfEntry(Side side, int row) {
  const std::vector<RowTarget> targets = PlacesOfEntries(side, {row});
  return targets.empty() ? RowTarget{Panel(side).location, {}} : targets.front();
}

std::string GetPanelPathUrl(Side side) {
  std::string url = AddSlash(Panel(side).location.url);
  StripUrlPassword(url);
  return url.empty() ? Panel(side).GetPanelPath() : url;
}

bool SyncDirChanges() {
  return syncDirChanges;
}
void SetSyncDirChanges(bool on) {
  syncDirChanges = on;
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
    BackToFiles(panel);
    const int place = panel.history.Position();
    return place < 0 ? RereadPanel(side) : GotoDirHistoryEntry(side, place);
  }
  const Location& place = panel.location;
  const PlaceOrigin parent =
      ProviderOf(place.Kind())->OriginOf(place).value_or(PlaceOrigin{place.Parent(), NameInParent(place)});
  if (parent.place.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  LoadPanelPath(side, parent.place, {.cursorName = parent.name});
}

Location PlaceOfDrive(char letter) {
  return letter == '\\' ? ShellPlace(shell_folder::kNetwork) : Location{.path = std::string{letter, ':'}};
}

void ChooseDrive(Side side, char letter) {
  PanelState& panel = Panel(side);
  BackToFiles(panel);
  panel.infoText.clear();
  LoadPanelPath(side, PlaceOfDrive(letter));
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

bool ExchangePlaces() {
  struct Shown {
    Location place;
    bool branchView;
    PanelPosition position;
    std::vector<std::string> selected;
  } shown[2];
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    if (IsTree(side) || panel.location.Kind() == PlaceKind::None) {
      PanelHost().Beep(BeepKind::Default);
      return false;
    }
    shown[side] = {panel.location, panel.branchView, panel.SavePanelPosition(), panel.SelectedNames()};
  }
  for (const Side side : kSides) {
    const Shown& wanted = shown[Other(side)];
    BackToFiles(Panel(side));
    LoadPanelPath(side, wanted.place, {.branchView = wanted.branchView, .exchanging = true});
    if (Panel(side).location != wanted.place) continue;
    Panel(side).SelectNames(wanted.selected);
    Panel(side).RestorePanelPosition(wanted.position);
  }
  return true;
}

void OpenInOtherPanel(Side source) {
  const Side side = Other(source);
  const int cursor = Panel(source).rows.Cursor();
  const RowTarget wanted = PlaceOfEntry(source, source == ActivePanel() || IsTree(source) ? cursor : -1);
  if (IsTree(side) || wanted.place.Kind() == PlaceKind::None) return PanelHost().Beep(BeepKind::Default);
  if (IsTree(source)) SetCurrentTreeRow(source, cursor);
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
