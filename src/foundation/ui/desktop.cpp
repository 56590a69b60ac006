#include "foundation/ui/desktop.h"

#include <QEvent>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>

#include "foundation/settings.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"

namespace {

// Wayland gives the keyboard to every new window. This hands it on to the main window. Where the desktop does
// not allow that, at least no button gets the keys that were meant for a panel.
class KeyboardReturn : public QObject {
 public:
  explicit KeyboardReturn(QWidget& window) : QObject(&window), window_(window) {
    constexpr int kAppeared = 1000;  // milliseconds; later it is the user who has chosen the window
    window.installEventFilter(this);
    QTimer::singleShot(kAppeared, this, &QObject::deleteLater);
  }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::WindowActivate)
      QTimer::singleShot(0, this, [this] {  // the toolkit has yet to ask for this window's own activation
        window_.setFocus();
        if (MainWindow()) TopmostDialog(MainWindow())->activateWindow();
      });
    if (event->type() == QEvent::WindowDeactivate) window_.clearFocus();
    return false;
  }

 private:
  QWidget& window_;
};

}  // namespace

bool OnWayland() {
  return QGuiApplication::platformName().startsWith("wayland");
}

bool FontExists(std::string_view family) {
  return QFontDatabase::hasFamily(ToQt(family));
}

std::string GetResolutionKey() {
  // "8x16" once were the units of dialogs. They are fixed here, so that the section's name stays the same
  // from run to run.
  QSize size = QGuiApplication::primaryScreen()->size();
  return std::to_string(size.width()) + 'x' + std::to_string(size.height()) + " (8x16)";
}

QSize RoomForWindow(const QWidget& widget) {
  constexpr QSize kWindowFrame(10, 30);
  return widget.screen()->availableSize() - kWindowFrame;
}

QRect NormalPlace(const QWidget& window) {
  return window.isMaximized() || window.isFullScreen() ? window.normalGeometry() : window.geometry();
}

void RestorePlace(QWidget& window, const QRect& place) {
  QGuiApplication::screenAt(place.center()) ? window.setGeometry(place) : window.resize(place.size());
}

IoError SaveNormalPlace(const QWidget& window, IniFile& file, const std::string& section,
                        const std::string& prefix) {
  const QRect place = NormalPlace(window);
  std::vector<std::pair<const char*, int>> values = {{"DX", place.width()}, {"DY", place.height()}};
  if (!OnWayland()) values.insert(values.end(), {{"X", place.x()}, {"Y", place.y()}});
  for (const auto& [key, value] : values)
    if (const IoError error = file.Set(section, prefix + key, std::to_string(value))) return error;
  return 0;
}

bool LoadWindowPos(QWidget& window, const std::string& prefix) {
  const IniFile file = MainSettings();
  const std::string section = GetResolutionKey();
  const auto number = [&](const char* key, int fallback) {
    return file.GetInt(section, prefix + key, fallback);
  };
  constexpr int kNone = -100;
  const int x = number("X", kNone);
  if (x == kNone && number("DX", kNone) == kNone) return false;
  const QSize size(number("DX", window.width()), number("DY", window.height()));
  if (x == kNone)
    window.resize(size);
  else
    RestorePlace(window, {QPoint(x, number("Y", kNone)), size});
  if (number("Max", 0)) window.setWindowState(Qt::WindowMaximized);
  return true;
}

void SaveWindowPos(const QWidget& window, const std::string& prefix) {
  IniFile file = MainSettings();
  const IniFile::Batch batch(file);
  // An error is not shown: only the window's place would be lost.
  (void)SaveNormalPlace(window, file, GetResolutionKey(), prefix);
  (void)file.Set(GetResolutionKey(), prefix + "Max", std::to_string(window.isMaximized()));
}

void ShowBehind(QWidget& window) {
  window.setAttribute(Qt::WA_ShowWithoutActivating);
  if (OnWayland()) new KeyboardReturn(window);
  window.show();
}
