#include "mainwin/ui/bars/drive_bar_widget.h"

#include <gtest/gtest.h>

#include <QTest>

#include "platform/files/contents.h"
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
  const auto click = [&](const QString& text, Qt::MouseButton mouse = Qt::LeftButton) {
    for (FlatButton* button : bar.findChildren<FlatButton*>())
      if (button->isVisible() && button->text() == text) QTest::mouseClick(button, mouse);
    QCoreApplication::processEvents();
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

  bool menuWasOpen = false;
  bar.OnDriveRightClick = [&](char, const QPoint&) {  // a stick is taken out while its menu is open
    EXPECT_EQ(ReplaceContents(map, "[Drives]\n" + share), 0);
    QTest::qWait(kUntilSeen);
    bar.ShowDrives(true);
    QTest::qWait(kUntilSeen);
    menuWasOpen = true;
  };
  click("e", Qt::RightButton);
  EXPECT_TRUE(menuWasOpen);
  EXPECT_EQ(pressed(), "");
  EXPECT_EQ(bar.DriveAtPoint(bar.rect().center()), 0);
}
