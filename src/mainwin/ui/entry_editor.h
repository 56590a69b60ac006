// Renames the entry under the cursor in its row.
#pragma once

#include "foundation/ui/controls.h"

class TZARVANE;

class EntryEditor {
 public:
  explicit EntryEditor(TZARVANE& window);
  void Open(int side);

 private:
  bool Leave(int side, LeaveReason reason, const std::string& text);

  TZARVANE& window_;
  InEdit* const editors_[2];  // by side
};
