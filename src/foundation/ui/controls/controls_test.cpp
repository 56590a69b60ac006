#include "foundation/ui/controls/controls.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <optional>

#include "foundation/ui/qt_text.h"

namespace {

class InEdits : public testing::Test {
 protected:
  InEdits() {
    list.resize(300, 200);
    list.setFocusPolicy(Qt::StrongFocus);
    list.show();
    QApplication::setActiveWindow(&list);
    edit.OnGoingOff = [this](LeaveReason why, const std::string& text) {
      reason = why;
      last = text;
      ++calls;
      if (during) during();
      return accept && !during;
    };
    edit.Open({0, 0, 100, 20}, "name.txt");
  }
  std::optional<LeaveReason> Press(int key, Qt::KeyboardModifiers held = Qt::NoModifier) {
    reason.reset();
    QTest::keyClick(&edit, static_cast<Qt::Key>(key), held);
    return reason;
  }

  QWidget list;
  InEdit edit{&list};
  std::optional<LeaveReason> reason;
  std::string last;
  int calls = 0;
  bool accept = false;
  std::function<void()> during;
};

TEST_F(InEdits, LeaveByTheirKeysOnly) {
  using enum LeaveReason;
  struct {
    int key;
    Qt::KeyboardModifiers held;
    std::optional<LeaveReason> reason;
  } whileSelected[] = {{Qt::Key_Left, Qt::NoModifier, {}}, {Qt::Key_Right, Qt::NoModifier, {}}},
    always[] = {
        {Qt::Key_Home, Qt::NoModifier, {}},
        {Qt::Key_Left, Qt::NoModifier, Left},
        {Qt::Key_Right, Qt::NoModifier, {}},
        {Qt::Key_End, Qt::NoModifier, {}},
        {Qt::Key_Right, Qt::ShiftModifier, {}},
        {Qt::Key_Right, Qt::NoModifier, Right},
        {Qt::Key_Up, Qt::NoModifier, Up},
        {Qt::Key_Down, Qt::NoModifier, Down},
        {Qt::Key_Tab, Qt::NoModifier, Tab},
        {Qt::Key_Backtab, Qt::ShiftModifier, ShiftTab},
        {Qt::Key_Return, Qt::NoModifier, Enter},
        {Qt::Key_Escape, Qt::NoModifier, Esc},
        {Qt::Key_PageUp, Qt::NoModifier, PageUp},
        {Qt::Key_PageDown, Qt::NoModifier, PageDown},
        {Qt::Key_Home, Qt::ControlModifier, CtrlHome},
        {Qt::Key_End, Qt::ControlModifier, CtrlEnd},
    };
  for (const auto& c : whileSelected) {
    edit.selectAll();
    EXPECT_EQ(Press(c.key, c.held), c.reason) << c.key;
  }
  for (const auto& c : always)
    EXPECT_EQ(Press(c.key, c.held), c.reason) << QKeySequence(c.key).toString().toStdString();
  EXPECT_TRUE(edit.isVisible());
  accept = true;
  EXPECT_EQ(Press(Qt::Key_Return), Enter);
  EXPECT_EQ(last, "name.txt");
  EXPECT_FALSE(edit.isVisible());
  EXPECT_TRUE(list.hasFocus());
}

TEST_F(InEdits, AQuestionOfTheHandlerTakesNoText) {
  during = [&] {
    QLineEdit question;
    question.show();
    QApplication::setActiveWindow(&question);
    question.setFocus();
    QApplication::processEvents();
    QApplication::setActiveWindow(&list);
  };
  accept = true;  // yet after its question the handler refuses
  Press(Qt::Key_Return);
  EXPECT_EQ(calls, 1);
  EXPECT_TRUE(edit.isVisible());
  EXPECT_TRUE(edit.hasFocus());
  during = nullptr;
  list.setFocus();
  EXPECT_EQ(reason, LeaveReason::Focus);
  EXPECT_FALSE(edit.isVisible());
}

TEST(CheckBoxes, GoFromCheckedToGrayed) {
  CheckBox box;
  box.setTristate();
  for (auto state : {Qt::Checked, Qt::PartiallyChecked, Qt::Unchecked, Qt::Checked}) {
    box.click();
    EXPECT_EQ(box.checkState(), state);
  }
  box.setTristate(false);
  box.click();
  EXPECT_EQ(box.checkState(), Qt::Unchecked);
}

}  // namespace
