// Runs the main window's timers when their time has come.
#pragma once

#include <QTimer>

class TimerClock {
 public:
  TimerClock();
  ~TimerClock();

 private:
  QTimer timer_;
};
