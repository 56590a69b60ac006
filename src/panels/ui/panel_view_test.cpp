#include "panels/ui/panel_view.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QLineEdit>

#include "foundation/ui/application.h"
#include "foundation/ui/qt_text.h"
#include "foundation/work/messages.h"
#include "panels/drawing/icon_queue.h"
#include "panels/ui/panel_icons.h"
#include "panels/ui/quick_search_popup.h"
#include "panels/ui/row_paint.h"
#include "platform/test_support.h"

namespace {

void Press(QWidget& widget, int key, const char* text = "", Qt::KeyboardModifiers modifiers = {}) {
  QKeyEvent event(QEvent::KeyPress, key, modifiers, QString::fromUtf8(text));
  QApplication::sendEvent(&widget, &event);
}

struct PanelViewTest : PrivateFolders {
  void Fill(const std::vector<std::string>& names) {
    std::vector<FileData> entries;
    for (const std::string& name : names) entries.push_back({.Name = name, .Size = 10});
    tfilecollection list(ListOrder{kSortUnsorted});
    list.InsertAll(std::move(entries));
    panel.SetList(std::move(list));
    ++panel.listNumber;
  }
  void Open(int width = 600, int height = 300) {
    window.resize(width, height);
    view = new PanelWidget(panel, kLeft, &window);
    view->resize(width, height);
    window.show();
    QApplication::processEvents();
  }

  PanelState panel;
  QWidget window;
  PanelWidget* view = nullptr;
};

TEST_F(PanelViewTest, BriefColumnsFillTheListAndFollowItsNames) {
  panel.view = PanelView::Brief;
  Fill({"a", "b"});
  Open();
  const int width = view->List->width();
  EXPECT_GT(panel.rows.Columns(), 2);
  EXPECT_LT(width - panel.rows.Columns() * panel.rows.ColumnWidth(), panel.rows.Columns());

  Fill({"a", std::string(300, 'w')});
  panel.rows.AllChanged();
  EXPECT_EQ(panel.rows.Columns(), 1);
  EXPECT_GT(view->MeasureTruncatedItem(1), width);
  EXPECT_EQ(view->MeasureTruncatedItem(0), -1);

  panel.view = PanelView::Full;
  view->PlaceChanged();
  EXPECT_EQ(panel.rows.ColumnWidth(), 0);
}

TEST_F(PanelViewTest, AResizedHeaderMovesTheColumnsOfBothPanels) {
  Fill({"a.txt"});
  Open();
  ColumnStops told;
  view->OnStopsChanged = [&](const ColumnStops& stops) { told = stops; };
  const ColumnStops before = view->Stops();
  std::vector<int> widths = view->Header->Widths();
  widths[0] += 20;
  view->Header->SetWidths(widths);
  view->Header->OnSized();
  EXPECT_EQ(told.ext, before.ext + 20);
  EXPECT_EQ(told.attrStart, before.attrStart + 20);
}

TEST_F(PanelViewTest, QuickSearchPassesKeysOnThatItDoesNotUse) {
  Fill({"alpha", "beta", "bravo", "gamma"});
  Open();
  std::vector<int> passed;
  view->List->OnKey = [&](QKeyEvent& event) { return passed.push_back(event.key()), true; };
  QuickSearchPopup popup(&window);
  popup.Open(panel, *view->List, "b");
  auto* line = popup.findChild<QLineEdit*>("quickline");
  EXPECT_TRUE(window.rect().contains(popup.geometry()));
  EXPECT_EQ(panel.rows.Cursor(), 1);
  Press(*line, Qt::Key_R, "r");
  EXPECT_EQ(panel.rows.Cursor(), 2);
  Press(*line, Qt::Key_X, "x");  // nothing begins so
  EXPECT_EQ(line->text(), "br");
  Press(*line, Qt::Key_Backspace);
  EXPECT_EQ(line->text(), "b");
  EXPECT_EQ(panel.rows.Cursor(), 2);
  Press(*line, Qt::Key_Down);
  EXPECT_EQ(panel.rows.Cursor(), 1);

  Press(*line, Qt::Key_Right);
  EXPECT_FALSE(popup.IsOpen());
  QApplication::processEvents();
  EXPECT_EQ(passed, std::vector<int>{Qt::Key_Right});
  EXPECT_EQ(panel.List()[1].Marks, 0);

  popup.Open(panel, *view->List, "");
  EXPECT_TRUE(popup.IsOpen());
  Press(*line, Qt::Key_Escape);
  QApplication::processEvents();
  EXPECT_FALSE(popup.IsOpen());
  EXPECT_EQ(passed.size(), 1u);
}

// On a stick every file may be executed, and what is copied from there stays so.
TEST_F(PanelViewTest, AMarkKeepsItsColorOnEveryLightBackground) {
  constexpr int kRed = 0x0000FF, kWhite = 0xFFFFFF, kYellow = 0x00FFFF, kNavy = 0x800000, kGreen = 0x008000;
  for (const int back : {kWhite, kYellow, kNavy}) {
    const PanelColors colors{.back = back, .mark = kRed, .cursor = kGreen};
    const QPalette list = ListPalette(colors, {}, {});
    for (const bool cursor : {false, true})
      EXPECT_EQ(PaintOf(colors, list, -1, true, cursor).ink == FromNumber(kRed), back != kNavy) << back;
  }
}

TEST_F(PanelViewTest, AnExecutableTextLooksLikeAText) {
  PanelIcons& icons = PanelIcons::Instance();
  const auto picture = [&](const char* name, std::uint32_t flags) {
    tfileitem item(FileData{.Name = name, .Flags = flags});
    return icons.Picture(item, {kLeft, 5, 0, {}, {}}, 16, 1).toImage();
  };
  const QImage program = picture("a", flag::kExecutable), text = picture("a.txt", 0);
  EXPECT_NE(program, text);
  const QDeadlineTimer end(5000);
  while (picture("b.txt", flag::kExecutable) != text && !end.hasExpired()) QApplication::processEvents();
  EXPECT_EQ(picture("b.txt", flag::kExecutable), text);
  EXPECT_EQ(picture("b", flag::kExecutable), program);
}

// A desktop entry with a picture of its own gets it from the loader's thread.
TEST_F(PanelViewTest, FindsTheIconOfASingleFileInTheBackground) {
  QImage red(32, 32, QImage::Format_ARGB32);
  red.fill(Qt::red);
  ASSERT_TRUE(red.save(ToQt(HostAt("own.png"))));
  Make("a.desktop", "[Desktop Entry]\nIcon=" + HostAt("own.png") + "\n");
  int announced = 0;
  auto* application = static_cast<Application*>(qApp);
  application->OnMessage = [&](const Message& message) { return announced += message.id == UM_ICONREADY; };

  tfileitem item(FileData{.Name = "a.desktop", .Size = 9});
  const std::string folder = At() + "\\";
  PanelIconQueue().ShowRows(kLeft, 5, 0, 9);
  PanelIcons& icons = PanelIcons::Instance();
  const auto middle = [&] {
    return icons.Picture(item, {kLeft, 5, 0, folder, {}}, 16, 1).toImage().pixelColor(8, 8);
  };
  EXPECT_NE(middle(), QColor(Qt::red));
  const QDeadlineTimer end(5000);
  while (announced == 0 && !end.hasExpired()) DeliverMessages();
  icons.Collect();
  EXPECT_EQ(middle(), QColor(Qt::red));
  application->OnMessage = nullptr;
}

}  // namespace
