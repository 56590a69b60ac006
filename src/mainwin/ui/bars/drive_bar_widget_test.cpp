#include "mainwin/ui/bars/drive_bar_widget.h"

#include <gtest/gtest.h>

#include <QTest>

#include "platform/files/files.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {
using DrivePanel = PrivateFolders;
}

TEST_F(DrivePanel, ReportsClicksAndFollowsTheDrives) {
  const std::string map = KnownDir(Known::Settings) + "\\drives.ini";
  const std::string folder = HostAt(), share = "z=\\\\server\\share\n";
  ASSERT_EQ(ReplaceContents(map, "[Drives]\ne=" + folder + "\n" + share), 0);
  constexpr int kUntilSeen = 200;
  QTest::qWait(kUntilSeen);
  TDrivePanel bar;
  std::string clicked;
  bar.OnDriveClick = [&](char drive, const Modifiers& held) { clicked += held.shift ? '!' : drive; };
  bar.resize(700, 30);
  bar.ShowDrives(true);
  bar.show();
  const auto click = [&](const QString& text, Qt::KeyboardModifiers held = {}) {
    for (FlatButton* button : bar.findChildren<FlatButton*>())
      if (button->isVisible() && button->text() == text) QTest::mouseClick(button, Qt::LeftButton, held);
  };
  click("c");
  click("e");
  click("\\");
  click("..");
  EXPECT_EQ(clicked, "ce\\[.");  // the network button bears a backslash, too

  const auto pressed = [&] {
    QString all;
    for (const FlatButton* button : bar.findChildren<FlatButton*>())
      if (button->isVisible() && button->isChecked()) all += button->text();
    return all;
  };
  bar.SetActiveDrive('E');
  EXPECT_EQ(pressed(), "e");
  click("c");  // who hears of the click decides
  EXPECT_EQ(pressed(), "e");

  ASSERT_EQ(ReplaceContents(map, "[Drives]\n" + share), 0);
  QTest::qWait(kUntilSeen);
  bar.ShowDrives(true);
  EXPECT_EQ(pressed(), "");
  EXPECT_EQ(bar.DriveAtPoint(bar.rect().center()), 0);
}
