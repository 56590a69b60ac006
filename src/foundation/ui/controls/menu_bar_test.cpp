#include "foundation/ui/controls/menu_bar.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QLineEdit>
#include <QMainWindow>
#include <QTest>
#include <QWindow>

namespace {

TEST(MenuBar, GivesTheKeyboardBackAfterItsMenusWereLookedThrough) {
  QMainWindow window;
  auto* line = new QLineEdit;
  window.setCentralWidget(line);
  window.setMenuBar(new MenuBar([=] { line->setFocus(); }));
  for (const char* title : {"&File", "&Options"}) window.menuBar()->addMenu(title)->addAction("Entry");
  window.show();
  QApplication::setActiveWindow(&window);
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  line->setFocus();

  const auto press = [&](Qt::Key key, Qt::KeyboardModifiers held = {}) {
    QTest::keyClick(window.windowHandle(), key, held);
  };
  for (const Qt::Key letter : {Qt::Key_O, Qt::Key_F}) {
    press(letter, Qt::AltModifier);
    ASSERT_TRUE(QApplication::activePopupWidget());
    press(Qt::Key_Escape);
    EXPECT_TRUE(window.menuBar()->hasFocus()) << "the arrows lead to the next menu";
  }
  press(Qt::Key_Escape);
  EXPECT_TRUE(QTest::qWaitFor([=] { return line->hasFocus(); }));
}

}  // namespace
