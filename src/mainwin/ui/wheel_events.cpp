#include "mainwin/ui/wheel_events.h"

#include <QApplication>
#include <QWheelEvent>

#include "foundation/settings.h"
#include "mainwin/commands.h"
#include "mainwin/ui/main_window.h"

WheelEvents::WheelEvents(TZARVANE& window) : window_(window) {
  for (PanelWidget* panel : window.Panels) panel->List->viewport()->installEventFilter(this);
}

// Without our handling the list scrolls by itself.
bool WheelEvents::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::Wheel || CurrentSettings()->ignoreWheel) return false;
  Turn(object == window_.Panels[1]->List->viewport(), *static_cast<QWheelEvent*>(event));
  return true;
}

void WheelEvents::Turn(int side, const QWheelEvent& event) {
  constexpr int kBack = 570, kForward = 571;
  // Alt, and on some systems Shift, make a turn sideways of it.
  const int delta = event.angleDelta().y() ? event.angleDelta().y() : event.angleDelta().x();
  const Qt::KeyboardModifiers held = event.modifiers();
  if ((held & Qt::ShiftModifier) && window_.isActiveWindow())
    return ExecuteCommand({.number = delta >= 0 ? kForward : kBack});
  const bool otherWay =
      (event.buttons() & Qt::MiddleButton) || ((held & Qt::ControlModifier) && (held & Qt::AltModifier));
  wheel_.Turn(Panel(side).rows, delta, QApplication::wheelScrollLines(), otherWay);
}
