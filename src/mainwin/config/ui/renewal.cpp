#include "mainwin/config/ui/renewal.h"

#include <QApplication>

#include "mainwin/config/options.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/ui/message_handlers.h"
#include "tools/compare/ui/compare_lists.h"
#include "viewer/ui/fonts_and_colors.h"

namespace config {
namespace {

constexpr struct {
  int renewal, message;
} kMessages[] = {{kRenewBars, UM_LAYOUTCHANGED},
                 {kRenewLanguage, UM_RELOADLANGUAGE},
                 {kRenewMenu, UM_RELOADMENU},
                 {kRenewFonts, UM_FONTSCHANGED},
                 {kRenewLists, UM_COLORSCHANGED}};

void RenewLists(const Settings& before, const Settings& now) {
  for (const Side side : kSides) {
    PanelState& panel = Panel(side);
    const bool otherTree = panel.view == PanelView::Tree && before.oldStyleTree != now.oldStyleTree;
    if (panel.listing != Listing::Stale) panel.listing = otherTree ? Listing::Stale : Listing::Changed;
    if (panel.view != PanelView::Tree && before.sortDirsByName != now.sortDirsByName) panel.Resort();
  }
}

// Stops that were never saved follow the width of dates and sizes.
void MeasureStopsAgain(TZARVANE& window, const Settings& before, const Settings& now) {
  const auto formats = [](const Settings& s) { return std::tuple(s.showCentury, s.showAmPm, s.sizeStyle); };
  const PanelWidget& panel = *window.Panels[kLeft];
  if (formats(before) == formats(now)) return;
  if (!LoadTabstops(window.Section(), panel.CharWidth(), window.width(), window.width()))
    window.ShowStops({.stops = panel.FittingStops()});
}

}  // namespace

void Renew(TZARVANE& window, int renewals, const Settings& before, bool reread) {
  const auto now = CurrentSettings();
  if (renewals & kRenewLanguage) renewals &= ~kRenewMenu;  // a language brings its menu along
  for (const auto& each : kMessages)
    if (renewals & each.renewal) HandleMessage({.id = each.message});
  if (renewals & kRenewLists) RenewLists(before, *now);
  MeasureStopsAgain(window, before, *now);
  if (renewals & kRenewOtherColors) {
    viewer::ReadZivuriColors();
    tools::ReadCompareColors();
  }
  for (QWidget* each : QApplication::allWidgets()) each->update();
  RereadPanelsNow(window, kRereadDriveBars | (reread ? kRereadLeft | kRereadRight : 0));
}

}  // namespace config
