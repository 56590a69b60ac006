#include "mainwin/input/ui/wheel_events.h"

#include <QApplication>
#include <QWheelEvent>

#include "commands/commands.h"
#include "foundation/settings.h"
#include "mainwin/ui/main_window.h"

WheelEvents::WheelEvents(TZARVANE& window) : window_(window) {
  for (PanelWidget* panel : window.Panels) panel->List->viewport()->installEventFilter(this);
}

// Without our handling the list scrolls by itself.
bool WheelEvents::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::Wheel || CurrentSettings()->ignoreWheel) return false;
  const auto& wheel = *static_cast<QWheelEvent*>(event);
  // Alt, and on some systems Shift, make a turn sideways of it. Other sideways turns are for the list.
  const bool turned = wheel.modifiers() & (Qt::AltModifier | Qt::ShiftModifier);
  const QPoint angle = wheel.angleDelta();
  if (angle.y() == 0 && !turned) return false;
  Turn(object == window_.Panels[kLeft]->List->viewport() ? kLeft : kRight, angle.y() ? angle.y() : angle.x(),
       wheel);
  return true;
}

void WheelEvents::Turn(Side side, int delta, const QWheelEvent& event) {
  const Qt::KeyboardModifiers held = event.modifiers();
  if ((held & Qt::ShiftModifier) && window_.isActiveWindow()) {
    if (const int notches = wheel_.Notches(delta))
      ExecuteCommand({.number = notches > 0 ? cm_HistoryForward : cm_HistoryBack});
    return;
  }
  const bool swapped =
      (event.buttons() & Qt::MiddleButton) || ((held & Qt::ControlModifier) && (held & Qt::AltModifier));
  wheel_.Turn(Panel(side).rows, delta, QApplication::wheelScrollLines(), swapped);
}
