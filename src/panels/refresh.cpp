#include "panels/refresh.h"

#include <algorithm>
#include <thread>

#include "foundation/work/messages.h"
#include "panels/model/panel_state.h"
#include "platform/files/folders.h"

namespace {

// A panel that shows none of the change only updates its free space.
void Refresh(Side side, bool showsIt) {
  if (showsIt)
    PostToMainWindow({.id = UM_REREADPANELS, .a = RereadFlag(side)});
  else
    PostToMainWindow({.id = UM_UPDATEHEADER, .a = side == kLeft});
}

}  // namespace

ShownPlace PlaceShownIn(Side side) {
  const PanelState& panel = Panel(side);
  return {.place = panel.location, .tree = panel.view == PanelView::Tree, .branch = panel.branchView};
}

bool ShowsChange(const ShownPlace& shown, const Location& changed) {
  const PlaceKind kind = shown.place.Kind();
  if (kind == PlaceKind::None) return false;
  if (shown.tree || kind == PlaceKind::Shell) return true;  // it may show anything
  if (!shown.place.IsOnDisk() || !changed.IsOnDisk()) return shown.place.Root() == changed.Root();
  const std::string folder = shown.place.Dir(), other = changed.Dir();
  return IsInside(folder, other) || (shown.branch && IsInside(other, folder));
}

void PlacesChanged(std::vector<Location> places) {
  for (const Side side : kSides) {
    // Only the user leaves a list of search results.
    if (Panel(side).listKind != PanelListKind::Location || places.empty()) {
      Refresh(side, Panel(side).listKind == PanelListKind::Location);
      continue;
    }
    // A thread for each panel, so that a dead volume in one does not hold up the other.
    std::thread([side, places, shown = PlaceShownIn(side)] {
      Refresh(side,
              std::ranges::any_of(places, [&](const Location& each) { return ShowsChange(shown, each); }));
    }).detach();
  }
}
