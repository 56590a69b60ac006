// What the user sees of a drag over the panels, whoever has started it.
#pragma once

#include <cstdint>
#include <optional>

#include "mainwin/dragging/drop_rules.h"

class QWidget;

// The frame around the entry that would take the drop. It goes with this object.
class DropMark {
 public:
  DropMark() = default;
  DropMark(const DropMark&) = delete;
  ~DropMark() { Clear(); }
  void Show(const DropSpot& spot, const std::optional<DropAction>& action);
  void Clear();
  // The marked entry has gone, or another one has taken its place, since it was marked.
  bool Outdated(const DropSpot& now) const;

 private:
  Side side_ = kLeft;
  int row_ = -1;
  std::uint32_t list_ = 0;
  std::string entry_;
};

// After a drag with the right button, at the pointer. Nothing: cancelled.
std::optional<OperationKind> ShowDropMenu(QWidget* window, bool mayMove);
