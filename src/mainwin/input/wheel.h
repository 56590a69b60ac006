// The mouse wheel over a file list.
#pragma once

#include "foundation/controls/list_state.h"

class Wheel {
 public:
  static constexpr int kPages = -1;
  // Whole notches, above 0 is up. `delta`: 120 for each; fine wheels and touchpads send less and it adds up.
  int Notches(int delta);
  // `lines`: rows for a notch, or kPages. `otherWay`: pages instead of rows, or rows instead of pages.
  void Turn(ListState& list, int delta, int lines, bool otherWay);

 private:
  int rest_ = 0;
};
