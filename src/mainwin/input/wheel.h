// The mouse wheel over a file list.
#pragma once

#include "foundation/controls/list_state.h"

class Wheel {
 public:
  static constexpr int kPages = -1;
  // How many whole notches to turn now; above 0: up. `delta` is 120 for a notch. Touchpads and fine wheels
  // send less, which is added up.
  int Notches(int delta);
  // `lines`: rows for a notch, or kPages. `swapped`: pages in place of rows, and rows in place of pages.
  void Turn(ListState& list, int delta, int lines, bool swapped);

 private:
  int rest_ = 0;
};
