#include "mainwin/ui/bars/connection_bar.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QTest>

#include "mainwin/connection_log.h"

TEST(ConnectionBar, ReportsWhatIsChosenAndShowsTheLog) {
  ConnectionBar bar(nullptr);
  bar.resize(900, bar.sizeHint().height());
  std::string modes;
  int disconnects = 0;
  bar.OnMode = [&](char mode) { modes += mode; };
  bar.OnDisconnect = [&] { ++disconnects; };
  bar.show();

  auto* mode = bar.findChild<QComboBox*>();
  ASSERT_EQ(mode->count(), 3);
  EXPECT_EQ(mode->currentIndex(), 1);  // binary
  mode->setCurrentIndex(2);
  QTest::keyClick(mode, Qt::Key_Return);
  EXPECT_EQ(modes, "A");
  bar.findChild<FlatButton*>()->click();
  EXPECT_EQ(disconnects, 1);

  auto* log = bar.findChild<ListControl*>();
  for (int i = 0; i < 100; ++i) TheConnectionLog().Add("line " + std::to_string(i));
  EXPECT_EQ(log->List().Count(), 100);
  EXPECT_EQ(log->List().Top(), 99);
}
