#include "mainwin/drive_bar_layout.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "platform/test_support.h"

namespace {
using DriveBar = PrivateFolders;
}

TEST_F(DriveBar, ShowsTheDrivesThatTheUserMayUse) {
  Settings settings;
  settings.allowed = "CDEG";
  SetSettingsForTests(settings);
  ASSERT_EQ(MainSettings().Set("DriveHints", "e", "Backup"), 0);
  const std::vector<Drive> drives = {{'c', VolumeKind::Fixed, "System", "", true},
                                     {'d', VolumeKind::Cd, "", "", false},
                                     {'e', VolumeKind::Removable, "STICK", "", true},
                                     {'f', VolumeKind::Fixed, "", "", true},
                                     {'g', VolumeKind::Network, "", "\\\\server\\share", false}};
  const DriveButton connection{'0', DriveGlyph::Connection, "ftp.example.org"};
  const std::vector<DriveButton> expected = {{'c', DriveGlyph::Fixed, "System"},
                                             {'d', DriveGlyph::Cd, "CD-ROM"},
                                             {'e', DriveGlyph::Removable, "Backup"},
                                             {'g', DriveGlyph::Unavailable, "(X) \\\\server\\share"},
                                             connection};
  EXPECT_EQ(DriveButtons(drives, {connection}), expected);
  SetSettingsForTests({});
}

TEST(DriveBarRows, WrapWhenTheWindowIsNarrow) {
  // Buttons are 36 wide and 20 high, 2 apart.
  const DriveBarParts parts{.buttons = 3, .rowHeight = 20, .showInfo = true, .flat = false};
  const DriveBarRects wide = ArrangeDriveBar(parts, 800);
  EXPECT_EQ(wide.buttons[2], (Rect{77, 3, 36, 20}));
  EXPECT_EQ(wide.root, (Rect{115, 3, 16, 20}));
  EXPECT_EQ(wide.parent, (Rect{133, 3, 16, 20}));
  EXPECT_EQ(wide.info, (Rect{152, 3, 643, 20}));
  EXPECT_EQ(wide.height, 25);

  const DriveBarRects little = ArrangeDriveBar(parts, 152 + 5 + 227);  // one pixel less than the field needs
  EXPECT_EQ(little.root.y, 3);
  EXPECT_EQ(little.info, (Rect{3, 25, 376, 20}));
  EXPECT_EQ(little.height, 47);

  const DriveBarRects narrow = ArrangeDriveBar(parts, 80);  // two in a row
  EXPECT_EQ(narrow.buttons[1], (Rect{39, 3, 36, 20}));
  EXPECT_EQ(narrow.buttons[2], (Rect{1, 25, 36, 20}));
  EXPECT_EQ(narrow.root, (Rect{39, 25, 16, 20}));
  EXPECT_EQ(narrow.info.y, 47);

  const DriveBarRects bare = ArrangeDriveBar({.buttons = 2, .showInfo = false, .flat = true}, 80);
  EXPECT_EQ(bare.height, 27);
  EXPECT_TRUE(bare.info.Empty());
}
