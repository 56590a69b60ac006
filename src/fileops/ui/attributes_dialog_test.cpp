#include "fileops/ui/attributes_dialog.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "platform/test_support.h"

namespace {

struct AttributesDialogTest : PrivateFolders {
  AttributesDialogTest() { main.show(); }
  bool Ask(AttributeChoices& choices, bool single, const std::function<void(QWidget&)>& act) {
    QTimer::singleShot(0, qApp, [&] {
      QWidget& dialog = *TopmostDialog(&main);
      QApplication::setActiveWindow(&dialog);
      act(dialog);
      QTest::keyClick(&dialog, Qt::Key_Return);
    });
    return ChangeAttributesDlg(&main, choices, single);
  }
  static QCheckBox& Check(QWidget& dialog, const char* name) { return *dialog.findChild<QCheckBox*>(name); }
  static void Type(QWidget& dialog, const char* name, const QString& text) {
    auto& edit = *dialog.findChild<QLineEdit*>(name);
    edit.setFocus();
    edit.selectAll();
    QTest::keyClicks(&edit, text);
  }
  QWidget main;
};

TEST_F(AttributesDialogTest, LeavesUnchangedWhatNobodyTouched) {
  AttributeChoices choices;
  EXPECT_TRUE(Ask(choices, false, [](QWidget&) {}));
  EXPECT_TRUE(choices.ChangesNothing());

  EXPECT_TRUE(Ask(choices, false, [](QWidget& dialog) { Check(dialog, "rReadonly").setChecked(true); }));
  EXPECT_EQ(choices.readOnly, AttributeChoices::Set);
  EXPECT_EQ(choices.hidden, AttributeChoices::Keep);

  choices = {.archive = AttributeChoices::Set, .readOnly = AttributeChoices::Clear};
  choices.hidden = choices.system = AttributeChoices::Clear;
  choices.dateTime = CurrentDosTime();
  const AttributeChoices before = choices;
  EXPECT_TRUE(
      Ask(choices, true, [](QWidget& dialog) { EXPECT_FALSE(Check(dialog, "rReadonly").isTristate()); }));
  EXPECT_EQ(choices.archive, before.archive);
  EXPECT_EQ(choices.readOnly, before.readOnly);
  EXPECT_FALSE(choices.date || choices.time);
}

TEST_F(AttributesDialogTest, ANewDateKeepsTheTimeThatIsOnlyShown) {
  AttributeChoices choices{.dateTime = CurrentDosTime()};
  EXPECT_TRUE(Ask(choices, true, [](QWidget& dialog) {
    Type(dialog, "AttrDate", ToQt(FormatDosDate(PackDosTime({2020, 12, 24}), true)));
  }));
  EXPECT_TRUE(choices.date);
  EXPECT_FALSE(choices.time);
}

TEST_F(AttributesDialogTest, ABadDateWithAGoodTimeChangesOnlyTheTime) {
  AttributeChoices choices{.dateTime = CurrentDosTime()};
  EXPECT_TRUE(Ask(choices, true, [](QWidget& dialog) {
    Type(dialog, "AttrDate", "no date");
    Type(dialog, "AttrTime", "07:08:10");
    EXPECT_TRUE(Check(dialog, "AttrChangeDate").isChecked()) << "by entering a field";
  }));
  EXPECT_FALSE(choices.date);
  EXPECT_TRUE(choices.time);
  EXPECT_EQ(UnpackDosTime(choices.dateTime).Hour, 7);
  Ask(choices, false, [](QWidget& dialog) {
    EXPECT_EQ(dialog.findChild<QLineEdit*>("AttrTime")->text(), "07:08:10") << "offered for several entries";
  });
}

TEST_F(AttributesDialogTest, StaysOpenAtADateThatCannotBeRead) {
  AttributeChoices choices{.dateTime = CurrentDosTime()};
  EXPECT_TRUE(Ask(choices, true, [](QWidget& dialog) {
    Type(dialog, "AttrDate", "no date");
    QTimer::singleShot(0, qApp, [&] { QTest::keyClick(TopmostDialog(&dialog), Qt::Key_Return); });  // the box
    QTest::keyClick(&dialog, Qt::Key_Return);
    ASSERT_TRUE(dialog.isVisible());
    EXPECT_EQ(dialog.findChild<QLineEdit*>("AttrDate")->selectedText(), "no date");
    Type(dialog, "AttrDate", ToQt(FormatDosDate(PackDosTime({2020, 12, 24}), true)));
  }));
  EXPECT_TRUE(choices.date);
  EXPECT_EQ(UnpackDosTime(choices.dateTime).Year, 2020);
}

}  // namespace
