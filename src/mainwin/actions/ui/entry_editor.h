// Renames the entry under the cursor in its row. Ends without doing anything when the list changes below it:
// what is typed must never name another entry.
#pragma once

#include "fileops/job/ui/command_steps.h"
#include "foundation/ui/controls/controls.h"
#include "panels/model/side.h"

class TZARVANE;
class PanelState;

class EntryEditor {
 public:
  explicit EntryEditor(TZARVANE& window);
  void Open(Side side);

 private:
  struct Row {
    std::uint32_t list = 0;
    int cursor = 0, top = 0;
    bool operator==(const Row&) const = default;
  };
  static Row RowOf(const PanelState& panel);
  bool Leave(Side side, LeaveReason reason, const std::string& text);

  TZARVANE& window_;
  Row row_;
  FolderLook seen_;
  InEdit* const editors_[2];  // by side
};
