#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "mainwin/placement.h"
#include "mainwin/saved_column_stops.h"
#include "panels/load.h"
#include "panels/model/panel_state.h"
#include "panels/panel_settings.h"
#include "panels/place_provider.h"
#include "panels/test_support.h"

namespace {

constexpr char kScreen[] = "1280x800 (8x16)";

struct StartSettings : PanelFolders {
  StartSettings() { LoadSettings(); }
  void Set(const char* section, const char* key, std::string_view value) {
    ASSERT_EQ(MainSettings().Set(section, key, value), 0);
  }
};

TEST_F(StartSettings, PanelsComeBackAsTheyWere) {
  MakeFolder("dir");
  PanelState& panel = Panel(kLeft);
  panel.location = {.path = At("dir") + "\\"};
  panel.view = PanelView::Brief;
  panel.ownMask = "*.txt";
  panel.filter = PanelFilter::Own;
  panel.sortType = kSortSize;
  panel.sortDescending = true;
  Set("left", "userspec", "*.txt");
  SavePanelSettings(false);
  panel.view = PanelView::Full;
  panel.filter = PanelFilter::All;
  panel.sortType = kSortName;
  panel.sortDescending = false;

  EXPECT_EQ(LoadPanelSettings(kLeft).path, At("dir") + "\\");
  EXPECT_EQ(panel.view, PanelView::Brief);
  EXPECT_EQ(panel.mask, "*.txt");
  EXPECT_EQ(panel.sortType, kSortSize);
  EXPECT_TRUE(panel.sortDescending);
  EXPECT_EQ(ReachableOr({.path = At("dir")}).path, At("dir"));
  EXPECT_EQ(ReachableOr({.path = "q:\\gone"}).path, "c:\\");
}

TEST_F(StartSettings, ThePlaceThatKilledTheLastStartIsNotOpenedAgain) {
  struct Plugins : PlaceProvider {
    PlaceKind Kind() const override { return PlaceKind::Plugin; }
    bool Load(Side side, const Location& place, const LoadOptions&) override {
      noted = MainSettings().Get("left", "Opening");
      Panel(side).location = place;
      return true;
    }
    std::string noted;
  };
  const auto plugins = std::make_shared<Plugins>();
  AddPlaceProvider(plugins);
  const Location place{.path = "\\\\\\crashing\\x\\"}, other{.path = "\\\\\\crashing\\y\\"},
      sound{.path = "\\\\\\sound\\"};
  const auto noted = [] { return MainSettings().Get("left", "Opening"); };
  for (int start = 0; start < 2; ++start) {
    SavedPlaces places;
    EXPECT_TRUE(places.Open(kLeft, place));
    ASSERT_EQ(plugins->noted, place.path) << "before the plug-in is called";
    EXPECT_EQ(noted(), place.path) << "while it may be asked for icons";
  }
  EXPECT_EQ(noted(), "");
  Set("left", "Opening", place.path);
  for (int start = 0; start < 2; ++start) {
    SavedPlaces places;
    EXPECT_FALSE(places.Open(kLeft, place));
    EXPECT_EQ(Panel(kLeft).location.path, "c:\\");
    EXPECT_FALSE(places.Open(kRight, other)) << "the same plug-in";
    EXPECT_TRUE(places.Open(kRight, sound));
  }
  SavePanelSettings(true);
  EXPECT_TRUE(SavedPlaces().Open(kLeft, place));
}

TEST_F(StartSettings, SomePlacesAreNotTouchedAtTheStart) {
  const struct {
    const char *path, *noReread, *allowed, *opened;
  } cases[] = {
      {"d:\\x\\", "D", "", "c:\\"},   {"d:\\x\\", "CD", "", "d:\\x\\"}, {"0:/pub/", "", "", "c:\\"},
      {"\\\\\\x\\", "/", "", "c:\\"}, {"c:\\x\\", "", "DE", "d:\\"},    {"c:\\x\\", "", "A", "c:\\"},
  };
  for (const auto& each : cases) {
    Set("left", "path", each.path);
    Settings settings;
    settings.noReread = each.noReread;
    settings.allowed = each.allowed;
    SetSettingsForTests(settings);
    EXPECT_EQ(LoadPanelSettings(kLeft).path, each.opened) << each.path << " " << each.noReread;
  }
}

TEST_F(StartSettings, SavePathAndSavePanelsAreKeptApart) {
  Set("left", "path", "c:\\old\\");
  Settings settings;
  settings.savePath = false;
  SetSettingsForTests(settings);
  Panel(kLeft).location = {.path = "c:\\new\\"};
  Panel(kLeft).view = PanelView::Brief;
  SavePanelSettings(false);
  EXPECT_EQ(MainSettings().Get("left", "path"), "c:\\old\\");
  EXPECT_EQ(MainSettings().Get("left", "ShowAllDetails"), "0");
  SavePanelSettings(true);
  EXPECT_EQ(MainSettings().Get("left", "path"), "c:\\new\\");
}

TEST_F(StartSettings, TheWindowStandsWhereItWas) {
  const std::vector<Rect> screens = {{0, 0, 1280, 800}, {1280, 0, 800, 600}};
  Placement placement = LoadPlacement(kScreen, screens);
  EXPECT_EQ(placement.normal, (Rect{160, 100, 960, 600}));
  placement.normal = {1300, 20, 700, 500};
  placement.maximized = true;
  placement.dividers = {300, 400, 600};
  SavePlacement(kScreen, placement);
  const Placement loaded = LoadPlacement(kScreen, screens);
  EXPECT_EQ(loaded.normal, placement.normal);
  EXPECT_TRUE(loaded.maximized);
  EXPECT_EQ(loaded.dividers.comments, 600);
  // On Wayland nobody knows where the window stands.
  placement.normal = {0, 0, 650, 450};
  placement.positionKnown = false;
  SavePlacement(kScreen, placement);
  EXPECT_EQ(LoadPlacement(kScreen, screens).normal, (Rect{1300, 20, 650, 450}));
  // The second screen is gone.
  EXPECT_EQ(LoadPlacement(kScreen, {screens[0]}).normal, (Rect{630, 20, 650, 450}));
}

// 1920 x 1080 at 200 % is one.
TEST_F(StartSettings, OnALowScreenTheTitleBarHasItsPlace) {
  EXPECT_EQ(LoadPlacement(kScreen, {{0, 0, 960, 540}}).normal, (Rect{105, 25, 750, 490}));
  EXPECT_EQ(LoadPlacement(kScreen, {{0, 0, 960, 540}}, 2 * kSmallCharWidth).normal, (Rect{25, 25, 910, 490}));
}

TEST_F(StartSettings, ColumnsDoNotWanderFromStartToStart) {
  constexpr int kLetter = 8;
  EXPECT_EQ(LoadTabstops(kScreen, kLetter, 1000, 1280), std::nullopt);
  SavedStops saved{.stops = {.ext = 70,
                             .sizeEnd = 210,
                             .dateStart = 216,
                             .attrStart = 350,
                             .commentStart = 280,
                             .window = 1000}};
  for (const bool vertical : {true, false, true}) {
    const ColumnStops shown = StopsInForce(saved, kLetter, 1000, vertical);
    EXPECT_EQ(shown.sizeEnd, vertical ? 710 : 210);
    SaveTabstops(kScreen, kLetter, {.stops = StopsToSave(shown, 1000, vertical)});
    const auto loaded = LoadTabstops(kScreen, kLetter, 1000, 1280);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->stops, saved.stops);
    saved = *loaded;
  }
  // A window that is wider by 200 pixels has panels wider by 100; the comments stay.
  const ColumnStops wider = StopsInForce(saved, kLetter, 1200, false);
  EXPECT_EQ(wider.sizeEnd, 310);
  EXPECT_EQ(wider.ext, 170);
  EXPECT_EQ(wider.commentStart, 280);
}

}  // namespace
