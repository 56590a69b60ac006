#include "foundation/ui/latin_shortcuts.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QSignalSpy>
#include <QTest>
#include <QWindow>

namespace {

// A key as a window gets it under a Russian layout that stands alone.
void Press(const QWidget& window, const QString& letter, quint32 place, Qt::KeyboardModifiers held = {}) {
  QKeyEvent event(QEvent::KeyPress, letter.toUpper()[0].unicode(), held, place, 0, 0, letter);
  QApplication::sendEvent(window.windowHandle(), &event);
}

TEST(LatinShortcuts, WorkWhereTheLayoutTypesNoLatinLetters) {
  QMainWindow window;
  auto* line = new QLineEdit("text");
  window.setCentralWidget(line);
  QMenu* menu = window.menuBar()->addMenu("&Files");
  const QAction *quit = menu->addAction("&Quit"), *own = menu->addAction("&Язык");
  QAction search("Search", &window);
  search.setShortcut(QKeySequence("Alt+S"));
  window.addAction(&search);
  const QSignalSpy quits(quit, &QAction::triggered), owns(own, &QAction::triggered),
      searches(&search, &QAction::triggered);
  window.show();
  QApplication::setActiveWindow(&window);
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  line->setFocus();

  Press(window, "ф", 38, Qt::ControlModifier);
  EXPECT_EQ(line->selectedText(), "text");
  Press(window, "ы", 39, Qt::AltModifier);
  EXPECT_EQ(searches.count(), 1);
  Press(window, "я", 52);
  EXPECT_EQ(line->text(), "я") << "a letter alone is typed";

  Press(window, "а", 41, Qt::AltModifier);
  ASSERT_EQ(QApplication::activePopupWidget(), menu);
  Press(window, "й", 24);
  EXPECT_EQ(quits.count(), 1);
  Press(window, "а", 41, Qt::AltModifier);
  Press(window, "я", 52);
  EXPECT_EQ(owns.count(), 1);
  EXPECT_EQ(line->text(), "я");
}

}  // namespace
