// The frame around a drop's target and the menu after a drag with the right button. Drags inside of the
// window and drags from other programs share them.
#pragma once

#include <cstdint>
#include <optional>

#include "mainwin/dragging/drop_rules.h"

class QWidget;

// The frame around the entry that would take the drop. The destructor removes it.
class DropMark {
 public:
  DropMark() = default;
  DropMark(const DropMark&) = delete;
  ~DropMark() { Clear(); }
  void Show(const DropSpot& spot, const std::optional<DropAction>& action);
  void Clear();
  // Whether the panel was read again and another entry stands in the marked row.
  bool Outdated(const DropSpot& now) const;

 private:
  Side side_ = kLeft;
  int row_ = -1;
  std::uint32_t list_ = 0;
  std::string entry_;
};

// Opens at the pointer. std::nullopt: cancelled.
std::optional<OperationKind> ShowDropMenu(QWidget* window, bool mayMove);
