// The mouse wheel over both file lists. With Shift it walks through the history.
#pragma once

#include <QObject>

#include "mainwin/input/wheel.h"
#include "panels/model/side.h"

class QWheelEvent;
class TZARVANE;

class WheelEvents : public QObject {
 public:
  explicit WheelEvents(TZARVANE& window);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void Turn(Side side, int delta, const QWheelEvent& event);

  TZARVANE& window_;
  Wheel wheel_;
};
