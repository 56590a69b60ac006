#include "panels/ui/tree_chooser.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <QTimer>

#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/dialog.h"
#include "panels/model/panel_state.h"
#include "panels/tree/tree_cache.h"
#include "platform/drives/drive_map.h"
#include "platform/files/contents.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

class TreeChooser : public PrivateFolders {
 protected:
  TreeChooser() {
    MakeFolder("drive\\music\\old songs");
    MakeFolder("drive\\music\\[new]");
    MakeFolder("drive\\mute");
    const std::string map = KnownDir(Known::Settings) + "\\drives.ini";
    EXPECT_EQ(ReplaceContents(map, "[Drives]\ne=" + HostAt("drive") + "\n"), 0);
    RefreshDriveMap();
    main.show();
  }
  void Then(std::function<void(QWidget& dialog, ListControl& list)> act) {
    QTimer::singleShot(0, qApp, [this, act = std::move(act)] {
      QWidget& dialog = *TopmostDialog(&main);
      auto& list = *dialog.findChild<ListControl*>("TreeListbox");
      EXPECT_TRUE(QTest::qWaitFor([&] { return list.List().Count() > 4; }));
      act(dialog, list);
    });
  }
  static std::string Text(QWidget& dialog, const char* name) {
    return dialog.findChild<PaintPanel*>(name)->Text();
  }
  QWidget main;
};

TEST_F(TreeChooser, FindsFoldersByTheirNames) {
  Then([](QWidget& dialog, ListControl& list) {
    EXPECT_EQ(Text(dialog, "treecurrent"), "[music]");  // the nearest to where it should begin
    QTest::keyClicks(&list, "MU");
    QTest::keyClick(&list, Qt::Key_Return, Qt::ControlModifier);
    EXPECT_EQ(Text(dialog, "treecurrent"), "[mute]");
    QTest::keyClicks(&list, "x");  // there is no such folder
    EXPECT_EQ(Text(dialog, "TreeQuick"), "mu");
    QTest::keyClick(&list, Qt::Key_Escape);
    EXPECT_EQ(Text(dialog, "TreeQuick"), "");
    QTest::keyClicks(&list, "old s");
    EXPECT_EQ(Text(dialog, "treecurrent"), "[music\\old songs]");
    QTest::keyClick(&list, Qt::Key_Return);
  });
  EXPECT_EQ(ShowTreeDialog(&main, "e:\\music\\gone\\deeper"), "e:\\music\\old songs\\");
  EXPECT_EQ(LoadTreeCache("e:")->size(), 4u);

  MakeFolder("drive\\unknown");
  Then([](QWidget& dialog, ListControl& list) {
    EXPECT_EQ(list.List().Count(), 5);  // from the cache
    QTest::keyClick(&list, Qt::Key_F2);
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.List().Count() == 6; }));
    EXPECT_EQ(Text(dialog, "treecurrent"), "[mute]");
    QTest::keyClick(&list, Qt::Key_Home);
    QTest::keyClick(&list, Qt::Key_Return);
  });
  EXPECT_EQ(ShowTreeDialog(&main, "e:\\mute\\"), "e:\\");
}

TEST_F(TreeChooser, BeginsWhereThePanelsAreForOtherPaths) {
  Panel(Other(ActivePanel())).SetPath({.path = "e:\\music\\[new]"});
  for (const char* typed : {"", "name only", "0:/pub"}) {
    Then([](QWidget&, ListControl& list) { QTest::keyClick(&list, Qt::Key_Return); });
    EXPECT_EQ(ChooseDirWithTree(&main, typed), "e:\\music\\[new]\\") << typed;
  }
  Then([](QWidget&, ListControl& list) { QTest::keyClick(&list, Qt::Key_Escape); });
  EXPECT_FALSE(ChooseDirWithTree(&main, "e:"));
  Panel(Other(ActivePanel())).location = {};
}

}  // namespace
