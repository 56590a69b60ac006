#include "mainwin/ui/bars/connection_bar.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QTest>

#include "foundation/settings.h"
#include "mainwin/connection_log.h"

TEST(ConnectionBar, ReportsWhatIsChosenAndShowsTheLog) {
  ConnectionBar bar(nullptr);
  bar.resize(900, bar.sizeHint().height());
  std::string modes;
  int disconnects = 0;
  bar.OnMode = [&](char mode) {
    modes += mode;
    ChangeSettingsUnsaved([=](Settings& settings) { settings.transferMode = mode; });
  };
  bar.OnLeave = [&] { modes += '.'; };
  bar.OnDisconnect = [&] { ++disconnects; };
  bar.show();

  auto* mode = bar.findChild<QComboBox*>();
  ASSERT_EQ(mode->count(), 3);
  EXPECT_EQ(mode->currentIndex(), 1);  // binary
  for (const auto key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Up, Qt::Key_Up, Qt::Key_Return})
    QTest::keyClick(mode, key);
  EXPECT_EQ(modes, "AIX.") << "the keyboard stays in the box until Enter";
  ChangeSettingsUnsaved([](Settings& settings) { settings = {}; });
  bar.findChild<FlatButton*>()->click();
  EXPECT_EQ(disconnects, 1);

  auto* log = bar.findChild<ListControl*>();
  for (int i = 0; i < 100; ++i) TheConnectionLog().Add("line " + std::to_string(i));
  EXPECT_EQ(log->List().Count(), 100);
  EXPECT_EQ(log->List().Top(), 99);
}
