#include "foundation/ui/missed_focus.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <QWidget>

namespace {

class MissedFocusTest : public testing::Test {
 protected:
  // The X server has given `former` the keyboard, and the toolkit holds `next` to be active.
  void SetUp() override {
    former.show();
    next.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&next));
    constexpr std::uint32_t kFocusIn = 9;
    std::uint32_t event[] = {kFocusIn, static_cast<std::uint32_t>(former.winId())};
    watcher.nativeEventFilter("xcb_generic_event_t", event, nullptr);
  }
  QWidget former, next;
  MissedFocus watcher{nullptr};
};

TEST_F(MissedFocusTest, ANewWindowKeepsTheKeyboardThatIsOnItsWayToIt) {
  EXPECT_FALSE(QTest::qWaitFor([&] { return former.isActiveWindow(); }, 400));
}

TEST_F(MissedFocusTest, AWindowThatHasTheKeyboardBecomesActiveWhenNoOtherIs) {
  QApplication::setActiveWindow(nullptr);
  EXPECT_TRUE(QTest::qWaitFor([&] { return former.isActiveWindow(); }));
}

}  // namespace
