#include "foundation/ui/missed_focus.h"

#include <QApplication>
#include <QWidget>

#include "foundation/ui/dialog.h"

namespace {

// The first bytes of an event of the X protocol.
struct FocusEvent {
  std::uint8_t type, detail;
  std::uint16_t sequence;
  std::uint32_t window;
};
constexpr std::uint8_t kFocusIn = 9, kFocusOut = 10, kOnlyUnderPointer = 5;
constexpr int kSettled = 120;  // milliseconds

}  // namespace

MissedFocus::MissedFocus(QObject* parent) : QObject(parent) {
  timer_.setInterval(kSettled);
  connect(&timer_, &QTimer::timeout, this, &MissedFocus::Check);
  connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
    if (!now) timer_.start();
  });
  qApp->installNativeEventFilter(this);
}

bool MissedFocus::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
  if (type != "xcb_generic_event_t") return false;
  const auto& event = *static_cast<const FocusEvent*>(message);
  if ((event.type != kFocusIn && event.type != kFocusOut) || event.detail == kOnlyUnderPointer) return false;
  focused_ = event.type == kFocusIn ? event.window : 0;
  timer_.start();
  return false;
}

void MissedFocus::Check() {
  const QWidget* widget = focused_ ? QWidget::find(focused_) : nullptr;
  QWidget* window = widget ? widget->window() : nullptr;
  if (window && DialogIsOpenOver(window)) return;  // looks again
  timer_.stop();
  // An open menu takes the keyboard only for a while. Made active, it would leave the focus in the menu bar.
  if (QApplication::activePopupWidget()) return;
  // Qt calls a window active as soon as it has asked for the keyboard, before the X server has given it.
  // Making the former window active now would raise it over the new one.
  if (const QWidget* active = QApplication::activeWindow(); active && active->isVisible()) return;
  if (window && window->isVisible()) QApplication::setActiveWindow(window);
}
