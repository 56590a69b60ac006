// How long keys take in the main window until their effect can be seen.
#include <QKeyEvent>
#include <algorithm>
#include <cstdio>
#include <vector>

#include "bench.h"
#include "foundation/settings.h"
#include "foundation/ui/application.h"
#include "mainwin/actions/panel_commands.h"
#include "mainwin/actions/ui/window_commands.h"
#include "mainwin/input/ui/user_input.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/viewing/ui/quick_view.h"
#include "mainwin/viewing/ui/view_commands.h"
#include "panels/load.h"

namespace {

constexpr double kLongest = 50;  // milliseconds

struct Key {
  const char* what;
  int key;
  Qt::KeyboardModifiers held = Qt::NoModifier;
  const char* text = "";
};

constexpr Key kKeys[] = {
    {"Home", Qt::Key_Home},
    {"Down", Qt::Key_Down},
    {"Ctrl+Q (quick view)", Qt::Key_Q, Qt::ControlModifier},
    {"Down with the quick view", Qt::Key_Down},
    {"Ctrl+Q (closes it)", Qt::Key_Q, Qt::ControlModifier},
    {"End", Qt::Key_End},
    {"Page Up", Qt::Key_PageUp},
    {"Page Up again", Qt::Key_PageUp},
    {"Insert", Qt::Key_Insert},
    {"Shift+Page Down", Qt::Key_PageDown, Qt::ShiftModifier},
    {"Shift+End", Qt::Key_End, Qt::ShiftModifier},
    {"Num * (invert selection)", Qt::Key_Asterisk, Qt::KeypadModifier},
    {"Ctrl+A (select all)", Qt::Key_A, Qt::ControlModifier},
    {"Ctrl+Num - (select nothing)", Qt::Key_Minus, Qt::ControlModifier | Qt::KeypadModifier},
    {"Alt+Num + (same extension)", Qt::Key_Plus, Qt::AltModifier | Qt::KeypadModifier},
    {"Tab", Qt::Key_Tab},
    {"Tab back", Qt::Key_Tab},
    {"Ctrl+F1 (brief view)", Qt::Key_F1, Qt::ControlModifier},
    {"Right in brief view", Qt::Key_Right},
    {"Ctrl+F2 (full view)", Qt::Key_F2, Qt::ControlModifier},
    {"a letter", Qt::Key_X, Qt::NoModifier, "x"},
    {"Esc", Qt::Key_Escape},
    {"Ctrl+Alt+Z (search)", Qt::Key_Z, Qt::ControlModifier | Qt::AltModifier, "z"},
    {"Esc (ends the search)", Qt::Key_Escape},
    {"Ctrl+F4 (sort by extension)", Qt::Key_F4, Qt::ControlModifier},
    {"Ctrl+F6 (sort by size)", Qt::Key_F6, Qt::ControlModifier},
    {"Ctrl+F3 (sort by name)", Qt::Key_F3, Qt::ControlModifier},
};

// Paints at once what the key has changed, instead of with the next frame.
void Show(QWidget& window) {
  QApplication::processEvents();
  QEvent paint(QEvent::UpdateRequest);
  QApplication::sendEvent(&window, &paint);
}

double Press(const Key& key, QWidget& window) {
  QWidget* focus = QApplication::focusWidget();
  const QString text = QString::fromLatin1(key.text);
  QKeyEvent press(QEvent::KeyPress, key.key, key.held, text),
      release(QEvent::KeyRelease, key.key, key.held, text);
  Stopwatch watch;
  QApplication::sendEvent(focus, &press);
  Show(window);
  const double ms = watch.Lap();
  QApplication::sendEvent(QApplication::focusWidget(), &release);
  QApplication::processEvents();
  return ms;
}

}  // namespace

int BenchKeys(const Arguments& arguments) {
  int count = 1;
  char name[] = "zarvane-bench";
  char* words[] = {name, nullptr};
  Application application(count, words);
  SetSettingsForTests({});
  TZARVANE window;
  UserInput input(window);
  QuickView quickView(window);
  Install(Viewing(quickView));
  Install(PanelCommands());
  Install(WindowCommands(window, input));
  window.resize(1000, 700);
  window.show();
  QApplication::setActiveWindow(&window);
  const Location folder{.path = PathOf(arguments[0])};
  for (const Side side : kSides)
    if (!LoadPanelPath(side, folder, {.quiet = true})) return 1;
  window.FocusPanel(kLeft);
  QApplication::processEvents();

  const int turns = Alone() ? 1 : 5;
  std::vector<std::vector<double>> times(std::size(kKeys));
  for (int turn = 0; turn < turns; ++turn)
    for (std::size_t i = 0; i < std::size(kKeys); ++i) times[i].push_back(Press(kKeys[i], window));
  bool allInTime = true;
  for (std::size_t i = 0; i < std::size(kKeys); ++i) {
    std::ranges::sort(times[i]);
    const double ms = times[i][turns / 2];
    allInTime = allInTime && ms <= kLongest;
    std::printf("%-32s %8.1f ms%s\n", kKeys[i].what, ms, ms <= kLongest ? "" : "  too slow");
  }
  std::printf("%d entries\n", Panel(kLeft).List().Count());
  return allInTime || Alone() ? 0 : 1;  // alone, the caller judges the time
}
