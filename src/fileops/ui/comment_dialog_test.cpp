#include "fileops/ui/comment_dialog.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QPlainTextEdit>
#include <QTest>
#include <QTimer>

#include "foundation/files/look_up.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "panels/model/panel_state.h"
#include "platform/files/changing.h"
#include "platform/test_support.h"

class CommentDialogs : public PrivateFolders {
 protected:
  CommentDialogs() { main.show(); }
  void Then(std::function<void(QWidget&)> act) {
    QTimer::singleShot(0, qApp, [this, act = std::move(act)] {
      Awaiting() ? Then(act) : act(*TopmostDialog(&main));  // a slow read comes before the dialog
    });
  }
  static QPlainTextEdit& Memo(QWidget& dialog) { return *dialog.findChild<QPlainTextEdit*>("CmntMemo"); }
  QWidget main;
};

TEST_F(CommentDialogs, AFailureKeepsTheTextAndTheHiddenTailStays) {
  std::vector<std::string> saved;
  Then([&](QWidget& dialog) {
    EXPECT_EQ(Memo(dialog).toPlainText(), "old");
    Memo(dialog).setPlainText("new");
    Then([&](QWidget& error) {
      Then([&](QWidget& again) {
        EXPECT_EQ(Memo(again).toPlainText(), "new");
        QTest::keyClick(&Memo(again), Qt::Key_F2);
      });
      QTest::keyClick(&error, Qt::Key_Return);
    });
    QTest::keyClick(&Memo(dialog), Qt::Key_Return, Qt::ControlModifier);
  });
  bool done = EditComment(&main, {.name = "a.txt", .text = "old\4tail", .descriptIon = true},
                          [&](const std::string& text) {
                            saved.push_back(text);
                            return saved.size() == 1 ? "Disk is full!" : "";
                          });
  EXPECT_TRUE(done);
  EXPECT_EQ(saved, (std::vector<std::string>{"new\4tail", "new\4tail"}));
}

TEST_F(CommentDialogs, TheLimitTakesBackWhatWasTyped) {
  Then([&](QWidget& dialog) {
    QTest::keyClicks(&Memo(dialog), "xy");  // at the beginning
    EXPECT_EQ(Memo(dialog).toPlainText(), "x" + QString(509, 'a'));
    QTest::keyClick(&Memo(dialog), Qt::Key_Escape);
  });
  EXPECT_FALSE(EditComment(&main, {.text = std::string(509, 'a'), .descriptIon = true},
                           [](const std::string&) { return ""; }));
}

TEST_F(CommentDialogs, EditsTheEntryUnderTheCursor) {
  Make("descript.ion", "\"two words\" old\r\n");
  PanelState& panel = Panel(ActivePanel());
  panel.SetPath({.path = At()});
  tfilecollection list;
  list.InsertAll(std::vector<FileData>{{.Name = "two words"}});
  panel.SetList(std::move(list));
  Then([&](QWidget& dialog) {
    EXPECT_EQ(Memo(dialog).toPlainText(), "old");
    Memo(dialog).setPlainText("new\nlines");
    QTest::keyClick(&Memo(dialog), Qt::Key_F2);
  });
  EditFileComment(&main);
  EXPECT_EQ(Contents("descript.ion"), "\"two words\" new lines\r\n");
  Then([&](QWidget& dialog) {
    Make("descript.ion", "\"two words\" theirs\r\n");
    Memo(dialog).setPlainText("ours");
    Then([&](QWidget& warning) {
      EXPECT_EQ(Contents("descript.ion"), "\"two words\" theirs\r\n");
      Then([&](QWidget& again) { QTest::keyClick(&Memo(again), Qt::Key_F2); });
      QTest::keyClick(&warning, Qt::Key_Return);
    });
    QTest::keyClick(&Memo(dialog), Qt::Key_F2);
  });
  EditFileComment(&main);
  EXPECT_EQ(Contents("descript.ion"), "\"two words\" ours\r\n");
  panel.SetList(tfilecollection());
  int boxes = 0;
  Then([&](QWidget& box) {
    ++boxes;
    QTest::keyClick(&box, Qt::Key_Return);
  });
  EditFileComment(&main);
  EXPECT_EQ(boxes, 1);
}

TEST_F(CommentDialogs, AnotherFolderInItsPlaceGetsNoComment) {
  Make("d\\a");
  MakeFolder("foreign");
  PanelState& panel = Panel(ActivePanel());
  panel.SetPath({.path = At("d")});
  tfilecollection list;
  list.InsertAll(std::vector<FileData>{{.Name = "a"}});
  panel.SetList(std::move(list));
  Then([&](QWidget& dialog) {
    ASSERT_EQ(Rename(At("d"), At("aside")) + Rename(At("foreign"), At("d")), 0);
    Memo(dialog).setPlainText("text");
    Then([&](QWidget& warning) {
      Then([&](QWidget& again) { QTest::keyClick(&Memo(again), Qt::Key_Escape); });
      QTest::keyClick(&warning, Qt::Key_Return);
    });
    QTest::keyClick(&Memo(dialog), Qt::Key_F2);
  });
  EditFileComment(&main);
  EXPECT_FALSE(PathExists(At("d\\descript.ion")));
  panel.SetList(tfilecollection());
}
