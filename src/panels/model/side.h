// The left and the right panel. The numbers are indexes of arrays and arguments of messages.
#pragma once

#include "foundation/work/messages.h"

enum Side { kRight = 0, kLeft = 1 };
constexpr Side kSides[] = {kLeft, kRight};

constexpr Side Other(Side side) {
  return side == kLeft ? kRight : kLeft;
}
constexpr RereadFlags RereadFlag(Side side) {
  return side == kLeft ? kRereadLeft : kRereadRight;
}
