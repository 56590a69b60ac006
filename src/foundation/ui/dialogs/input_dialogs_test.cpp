#include "foundation/ui/dialogs/input_dialogs.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include "foundation/settings.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

class InputDialogs : public PrivateFolders {
 protected:
  InputDialogs() { main.show(); }
  ~InputDialogs() override { Inputs() = {}; }
  // What the user does once the dialog is there.
  void Then(std::function<void(QWidget&)> act) {
    QTimer::singleShot(0, qApp, [this, act = std::move(act)] { act(*TopmostDialog(&main)); });
  }
  template <class Widget>
  static Widget& In(QWidget& dialog, const char* name) {
    return *dialog.findChild<Widget*>(name);
  }
  static std::string Stored(const char* key) { return MainSettings().Get("Selection", key); }
  QWidget main;
};

TEST_F(InputDialogs, ShowNamesAsTheyAreAndGiveThemBackUntouched) {
  TargetQuestion question{
      .caption = "", .prompt = "", .target = "d:\\" + NameFromHost("at 12:30?.txt"), .typeLabel = ""};
  Then([](QWidget& dialog) {
    auto& line = In<QLineEdit>(dialog, "InputLine");
    EXPECT_EQ(FromQt(line.text()), "d:\\at 12:30ʔ.txt");
    QTest::keyClick(&line, 'q', Qt::AltModifier);  // no access key, and no text
    line.setCursorPosition(3);
    QTest::keyClicks(&line, "01 ");
    QTest::keyClick(&line, Qt::Key_Return);
  });
  EXPECT_EQ(CopyTargetDialog(&main, question), kOk);
  EXPECT_EQ(question.target, "d:\\" + NameFromHost("01 at 12:30?.txt"));
}

TEST_F(InputDialogs, TheChosenFolderKeepsTheMaskBehindIt) {
  MakeFolder("here");
  Inputs().chooseFolder = [&](QWidget*, std::string_view start) {
    EXPECT_EQ(start, At("here"));
    return At("there");
  };
  TextQuestion question{.text = At("here\\*.txt"), .tree = true};
  Then([](QWidget& dialog) {
    QTest::keyClick(&In<QLineEdit>(dialog, "InputLine"), Qt::Key_F10);
    QTest::keyClick(&In<QLineEdit>(dialog, "InputLine"), Qt::Key_Return);
  });
  EXPECT_EQ(InputDialog(&main, question), 1);
  EXPECT_EQ(question.text, At("there\\*.txt"));
}

TEST_F(InputDialogs, SelectedRangesCountCharacters) {
  Then([](QWidget& dialog) {
    In<QLineEdit>(dialog, "InputLine").setSelection(3, 2);  // the picture takes two units
    In<QPushButton>(dialog, "OK").click();
  });
  auto range = SelectTextRange(&main, "", "", "a\U0001F600bcd");
  ASSERT_TRUE(range);
  EXPECT_EQ(range->first, 2);
  EXPECT_EQ(range->last, 3);
}

TEST_F(InputDialogs, FileTypesAreRemembered) {
  TypeQuestion question;
  Then([](QWidget& dialog) {
    In<QComboBox>(dialog, "ComboEdit").setEditText("*.txt");
    In<QPushButton>(dialog, "Cancel").click();
  });
  EXPECT_EQ(RunComboInputDialog(&main, question), 2);
  EXPECT_EQ(Stored("0"), "*.txt");

  TargetQuestion target{.target = "d:\\", .queue = true};
  Then([&](QWidget& dialog) {
    In<QComboBox>(dialog, "ComboEdit").setEditText("\"my file.txt\"");
    Then([&](QWidget& refusal) {
      EXPECT_NE(&refusal, &dialog);  // the queue takes no file type
      In<QPushButton>(refusal, "OK").click();
    });
    QTest::keyClick(&dialog, Qt::Key_F2);
    EXPECT_TRUE(dialog.isVisible());
    In<QPushButton>(dialog, "OK").click();
  });
  EXPECT_EQ(CopyTargetDialog(&main, target), 1);
  EXPECT_EQ(target.fileType, "\"my file.txt\"");
  EXPECT_EQ(Stored("0"), "my file.txt");
  EXPECT_EQ(Stored("1"), "*.txt");

  Then([](QWidget& dialog) {
    In<QComboBox>(dialog, "ComboEdit").setEditText(">saved search");
    In<QPushButton>(dialog, "OK").click();
  });
  EXPECT_EQ(CopyTargetDialog(&main, target), 1);
  EXPECT_EQ(target.fileType, ">saved search");
  EXPECT_EQ(Stored("0"), "my file.txt");
}

TEST_F(InputDialogs, OnlyChoosingASavedSearchReplacesTheType) {
  IniFile settings = MainSettings();
  Inputs().savedSelections = [] { return std::vector<std::string>{"pictures"}; };
  TypeQuestion question{.text = "*.txt"};
  Then([](QWidget& dialog) {
    auto& type = In<QComboBox>(dialog, "ComboEdit");
    auto& list = In<QWidget>(dialog, "ListPredefined");
    list.setFocus(Qt::TabFocusReason);
    EXPECT_EQ(type.currentText(), "*.txt");
    for (int i = 0; i < 2; ++i) {
      type.setEditText("*.doc");
      QTest::mouseClick(list.findChild<QWidget*>("qt_scrollarea_viewport"), Qt::LeftButton, {}, {5, 5});
      EXPECT_EQ(type.currentText(), ">pictures");
    }
    In<QPushButton>(dialog, "Cancel").click();
  });
  EXPECT_EQ(RunComboInputDialog(&main, question), 2);
}

TEST_F(InputDialogs, ASearchThatWasJustSavedIsTheTypeNow) {
  std::vector<std::string> saved = {"pictures"};
  Inputs().savedSelections = [&] { return saved; };
  Inputs().defineSearch = [&](QWidget*, std::string_view) {
    saved = {"Big ones", "pictures"};
    return std::optional<std::string>("Big ones");
  };
  TypeQuestion question{.text = "*.*"};
  Then([](QWidget& dialog) {
    In<QPushButton>(dialog, "DefineButton").click();
    QTest::keyClick(&dialog, Qt::Key_Return);
  });
  EXPECT_EQ(RunComboInputDialog(&main, question), kOk);
  EXPECT_EQ(question.text, ">Big ones");
}

}  // namespace
