// What the main window does by itself: it runs its timers, looks after copies that are edited in other
// programs, keeps up with drives that come and go, and shows tips over names.
#pragma once

#include "commands/subsystem.h"
#include "mainwin/ui/name_tips.h"
#include "mainwin/ui/timer_clock.h"

class TZARVANE;

class TimedTasks {
 public:
  explicit TimedTasks(TZARVANE& window);
  Subsystem Duties();
  NameTips Tips;

 private:
  TimerClock clock_;
};

void CheckEditedCopiesSoon();
// The bars at once; a little later also panels whose drive is gone.
void DrivesCameOrWent(TZARVANE& window, bool byCommand = false);
