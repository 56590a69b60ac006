#include "foundation/ui/controls/list_control.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QWheelEvent>
#include <set>

#include "foundation/ui/controls/header_control.h"

namespace {

void Press(QWidget& widget, int key, Qt::KeyboardModifiers modifiers = {}, const QString& text = {}) {
  QKeyEvent event(QEvent::KeyPress, key, modifiers, text);
  QApplication::sendEvent(&widget, &event);
}

void Mouse(QWidget& widget, QEvent::Type type, QPoint at, Qt::KeyboardModifiers modifiers = {}) {
  const auto held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
  QMouseEvent event(type, at, widget.mapToGlobal(at), Qt::LeftButton, held, modifiers);
  QApplication::sendEvent(&widget, &event);
}

struct Painted : ListControl {
  explicit Painted(SelectMode mode) : ListControl(nullptr, mode) {
    setFrameShape(QFrame::NoFrame);
    PaintRow = [this](QPainter& painter, int row, const QRect& place, RowLook) {
      painter.fillRect(place, QColor(row % 256, row / 256 % 256, 99));
      rows.insert(row);
    };
    List().SetRowHeight(10);
  }
  void Open(int width, int height) {
    resize(width, height);
    show();
    QApplication::processEvents();
    rows.clear();
  }
  std::set<int> Repainted() {
    rows.clear();
    QApplication::processEvents();
    return rows;
  }
  // What stands on the screen, not a fresh picture: a row that was moved wrongly shows.
  void ExpectTruePicture() {
    const QImage shown = screen()->grabWindow(winId()).toImage();
    ASSERT_GE(shown.height(), height());
    for (int row = List().Top(); row <= List().LastVisible(); ++row)
      EXPECT_EQ(shown.pixelColor(1, List().RowRect(row).y + 1).red(), row % 256) << row;
  }
  std::set<int> rows;
};

TEST(ListControl, PaintsOnlyWhatAppears) {
  Painted list(SelectMode::Toggle);
  list.SetCount(1000000);
  list.Open(200, 300);
  list.List().SetTop(500000);
  list.Repainted();

  list.List().SetTop(500003);
  EXPECT_EQ(list.Repainted(), (std::set<int>{500030, 500031, 500032}));
  list.List().SetTop(500002);
  EXPECT_EQ(list.Repainted(), (std::set<int>{500002}));
  list.List().SetCursor(500010);
  list.Repainted();
  Press(list, Qt::Key_Down);
  EXPECT_EQ(list.Repainted(), (std::set<int>{500010, 500011}));
  list.Selection().Set(0, 999999, true);
  list.InsertRows(999000, 10);
  EXPECT_TRUE(list.Repainted().empty());
  list.ExpectTruePicture();
}

TEST(ListControl, BarsFollowTheListAndMoveIt) {
  Painted list(SelectMode::Toggle);
  list.SetCount(1000000);
  list.Open(200, 300);
  EXPECT_EQ(list.verticalScrollBar()->maximum(), 999970);
  EXPECT_EQ(list.viewport()->width(), list.List().Width());
  list.verticalScrollBar()->setValue(123456);
  EXPECT_EQ(list.List().Top(), 123456);

  list.List().SetColumnWidth(90);
  QApplication::processEvents();
  EXPECT_FALSE(list.verticalScrollBar()->isVisible());
  EXPECT_TRUE(list.horizontalScrollBar()->isVisible());
  EXPECT_EQ(list.viewport()->height(), list.List().Height());
  list.horizontalScrollBar()->setValue(2);
  EXPECT_EQ(list.List().Top(), 2 * list.List().RowsPerColumn());
}

TEST(ListControl, TheOwnerComesFirst) {
  Painted list(SelectMode::Toggle);
  list.SetCount(10);
  list.Open(200, 300);
  int changes = 0;
  bool taken = true;
  list.OnChange = [&] { ++changes; };
  list.OnPress = [&](QMouseEvent&) { return taken; };
  list.OnKey = [&](QKeyEvent& event) { return event.key() == Qt::Key_End; };

  Mouse(*list.viewport(), QEvent::MouseButtonPress, {5, 35});
  Press(list, Qt::Key_End);
  EXPECT_EQ(list.Cursor(), 0);
  taken = false;
  Mouse(*list.viewport(), QEvent::MouseButtonPress, {5, 35});
  EXPECT_EQ(list.Cursor(), 3);
  EXPECT_TRUE(list.Selection().Has(3));
  EXPECT_EQ(changes, 1);
  Press(list, Qt::Key_Space);  // toggles, and the cursor stays
  list.List().SetCursor(7);    // by code
  EXPECT_EQ(list.Selection().SelectedCount(), 0);
  EXPECT_EQ(changes, 1);
}

TEST(ListControl, TheWheelAddsUpItsTurns) {
  Painted list(SelectMode::Toggle);
  list.SetCount(1000);
  list.Open(200, 300);
  const auto turn = [&](int delta) {
    QWheelEvent event({5, 5}, {5, 5}, {}, {0, delta}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(list.viewport(), &event);
  };
  turn(-120);
  EXPECT_EQ(list.List().Top(), QApplication::wheelScrollLines());
  for (int i = 0; i < 8; ++i) turn(-15);
  EXPECT_EQ(list.List().Top(), 2 * QApplication::wheelScrollLines());
}

// Nothing is selected at first, so the row under the cursor can be chosen, too.
TEST(TextListControl, ChoosingTheFirstTextIsAChange) {
  int changes = 0;
  for (const bool click : {true, false}) {
    TextListControl list;
    list.SetTexts({"one", "two"});
    list.resize(100, 100);
    list.show();
    list.OnChange = [&] { ++changes; };
    if (click)
      Mouse(*list.viewport(), QEvent::MouseButtonPress, {5, 5});
    else
      Press(list, Qt::Key_Space);
    EXPECT_EQ(list.ChosenRow(), 0);
    Press(list, Qt::Key_Home);
  }
  EXPECT_EQ(changes, 2);
}

TEST(ListControl, RowsGrowWithTheFont) {
  ListControl list;
  list.List().SetRowHeight(list.fontMetrics().height() + 7);
  QFont large = list.font();
  large.setPointSize(40);
  list.setFont(large);
  EXPECT_EQ(list.List().RowHeight(), list.fontMetrics().height() + 7);
}

TEST(TextListControl, ALetterGoesToTheNextTextThatBeginsWithIt) {
  TextListControl list;
  list.SetTexts({"Alpha", "beta", "Bravo", "Ärger", "gamma"});
  EXPECT_EQ(list.ChosenRow(), -1);
  const std::pair<const char*, int> typed[] = {{"b", 1}, {"B", 2}, {"b", 1}, {"ä", 3}, {"x", 3}};
  for (auto& [text, row] : typed) {
    Press(list, 0, {}, QString::fromUtf8(text));
    EXPECT_EQ(list.ChosenRow(), row) << text;
  }
}

TEST(HeaderControl, TellsClicksFromResizes) {
  HeaderControl header;
  header.SetSections({"Name", "Ext", "Size"});
  header.SetWidths({100, 50, 50});
  header.resize(300, 20);
  int clicked = -1, sized = 0;
  header.OnSectionClick = [&](int section) { clicked = section; };
  header.OnSized = [&] { ++sized; };

  Mouse(header, QEvent::MouseButtonPress, {120, 5});
  Mouse(header, QEvent::MouseButtonRelease, {121, 5});
  EXPECT_EQ(clicked, 1);
  clicked = -1;

  Mouse(header, QEvent::MouseButtonPress, {101, 5});
  Mouse(header, QEvent::MouseMove, {141, 5});
  Press(header, Qt::Key_Escape);
  Mouse(header, QEvent::MouseButtonRelease, {141, 5});
  EXPECT_EQ(header.Widths(), (std::vector<int>{100, 50, 50}));
  EXPECT_EQ(sized, 0);

  Mouse(header, QEvent::MouseButtonPress, {101, 5});
  Mouse(header, QEvent::MouseMove, {121, 5});
  Mouse(header, QEvent::MouseMove, {141, 5});
  Mouse(header, QEvent::MouseButtonRelease, {141, 5});
  EXPECT_EQ(header.Widths(), (std::vector<int>{140, 50, 50}));
  EXPECT_EQ(sized, 1);
  EXPECT_EQ(clicked, -1);
}

}  // namespace
