#include "panels/model/view_mode.h"

#include "foundation/settings.h"
#include "foundation/text/path_text.h"

namespace {

constexpr char kProgramMask[] = "*.EXE;*.COM;*.BAT;*.PIF;*.CMD";

ViewSwitch ShowList(PanelState& panel, PanelView view) {
  const bool load = panel.view == PanelView::Tree;
  panel.view = panel.savedView = view;
  panel.commentsView = false;
  if (load) panel.listing = Listing::Changed;
  panel.placeChanged.Notify();
  panel.rows.AllChanged();
  return {.load = load};
}

void ShowFiles(PanelState& panel, PanelFilter filter, std::string_view mask) {
  if (panel.SelectedCount() > 0) panel.RememberSelection();
  panel.filter = filter;
  panel.mask = mask;
}

}  // namespace

ViewSwitch ShowBriefView(PanelState& panel) {
  return ShowList(panel, PanelView::Brief);
}

ViewSwitch ShowFullView(PanelState& panel) {
  return ShowList(panel, PanelView::Full);
}

ViewSwitch ToggleCommentsView(PanelState& panel) {
  bool comments = !panel.commentsView;
  ViewSwitch result;
  if (panel.view != PanelView::Full) result = ShowFullView(panel);
  panel.commentsView = comments;
  // They are read with their folder.
  if (comments && panel.listKind == PanelListKind::Location && panel.location.Kind() == PlaceKind::Folder)
    result.load = true;
  panel.placeChanged.Notify();
  panel.rows.AllChanged();
  return result;
}

ViewSwitch ShowTreeView(PanelState& panel, const PanelState& other) {
  const bool onShell = other.location.Kind() == PlaceKind::Shell;
  if (!(other.location.IsOnDisk() || onShell) || other.listKind != PanelListKind::Location)
    return {.refused = true};
  const std::string folder = onShell ? panel.GetLocalDir() : other.GetPanelPath();
  if (onShell) panel.cursorNameAfterReread = DelBackslash(folder);
  if (panel.view != PanelView::Tree) panel.savedView = panel.view;
  panel.view = PanelView::Tree;
  panel.commentsView = false;
  panel.listing = Listing::Changed;
  panel.SetPath({.path = std::string(CutToRoot(folder))});
  return {.load = true};
}

void ShowProgramFiles(PanelState& panel) {
  ShowFiles(panel, PanelFilter::Programs, kProgramMask);
}

void ShowAllFiles(PanelState& panel) {
  ShowFiles(panel, PanelFilter::All, "*.*");
}

void ShowOwnMaskFiles(PanelState& panel) {
  ShowFiles(panel, PanelFilter::Own, panel.ownMask);
}

IoError DefineOwnMask(Side side, std::string_view mask) {
  PanelState& panel = Panel(side);
  panel.ownMask = mask.empty() ? "*.*" : mask;
  ShowOwnMaskFiles(panel);
  return MainSettings().Set(side == kLeft ? "left" : "right", "userspec", panel.ownMask);
}

void BackToFiles(PanelState& panel) {
  if (panel.view != PanelView::Tree && panel.listKind == PanelListKind::Location) return;
  panel.view = panel.savedView;
  panel.listKind = PanelListKind::Location;
  panel.listing = Listing::Changed;
}
