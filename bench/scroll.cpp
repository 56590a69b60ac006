#include <QApplication>
#include <QPainter>
#include <QWheelEvent>
#include <algorithm>
#include <cstdio>
#include <functional>

#include "bench.h"
#include "foundation/ui/controls/list_control.h"

namespace {

constexpr int kRows[] = {100, 1000000};
constexpr int kTurns = 40;

// What a step costs until it can be seen, in the middle of many. The first turn of a list of 100 may already
// reach its end, so directions alternate.
double Middle(const std::function<void(int turn)>& step) {
  std::vector<double> times;
  for (int turn = 0; turn < kTurns; ++turn) {
    Stopwatch watch;
    step(turn);
    QApplication::processEvents();
    times.push_back(watch.Lap());
  }
  std::nth_element(times.begin(), times.begin() + kTurns / 2, times.end());
  return times[kTurns / 2];
}

struct Result {
  double wheel, page, jump;
};

Result Scroll(int rows) {
  ListControl list(nullptr, SelectMode::Toggle);
  list.PaintRow = [&](QPainter& painter, int row, const QRect& place, RowLook look) {
    list.PaintRowBackground(painter, place, look);
    painter.drawText(place.adjusted(4, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                     QString("File number %1 of a long list.txt").arg(row));
  };
  list.resize(640, 800);
  list.SetCount(rows);
  list.show();
  QApplication::processEvents();
  ListState& state = list.List();
  const auto wheel = [&](int turn) {
    QWheelEvent event({9, 9}, {9, 9}, {}, {0, turn % 2 ? 120 : -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(list.viewport(), &event);
  };
  const auto page = [&](int turn) {
    state.SetCursor(state.Target(turn % 2 ? ListMove::PageUp : ListMove::PageDown));
    state.SetTop(state.Top() + (turn % 2 ? -1 : 1) * state.RowsPerColumn());
  };
  const auto jump = [&](int turn) { state.SetCursor(turn % 2 ? 0 : rows - 1); };
  return {Middle(wheel), Middle(page), Middle(jump)};
}

}  // namespace

int BenchScroll(const Arguments&) {
  int count = 1;
  char name[] = "zarvane-bench";
  char* words[] = {name, nullptr};
  QApplication application(count, words);
  Scroll(kRows[0]);  // loads fonts and style
  std::printf("rows         wheel turn        page  jump to the end\n");
  for (const int rows : kRows) {
    const Result result = Scroll(rows);
    std::printf("%7d  %10.2f ms  %7.2f ms  %12.2f ms\n", rows, result.wheel, result.page, result.jump);
  }
  return 0;
}
