// What the main window does by itself: it looks after copies that are edited in other programs, keeps up with
// drives that come and go, and shows tips over names.
#pragma once

#include "mainwin/ui/name_tips.h"

class TZARVANE;

class Chores {
 public:
  explicit Chores(TZARVANE& window);
  NameTips Tips;
};

// The bars at once; a little later also panels whose drive is gone.
void DrivesCameOrWent(TZARVANE& window);
