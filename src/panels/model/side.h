// The two panels. The numbers index arrays and stand in messages and settings.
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
