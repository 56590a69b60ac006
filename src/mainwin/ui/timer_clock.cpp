#include "mainwin/ui/timer_clock.h"

#include "mainwin/timers.h"

TimerClock::TimerClock() {
  timer_.setSingleShot(true);
  timer_.setTimerType(Qt::PreciseTimer);
  QObject::connect(&timer_, &QTimer::timeout, [] { Timers().Run(); });
  Timers().onChange = [this] {
    if (const int wait = Timers().Wait(); wait >= 0)
      timer_.start(wait);
    else
      timer_.stop();
  };
  Timers().onChange();
}

TimerClock::~TimerClock() {
  Timers().onChange = {};
  Timers().StopAll();
}
