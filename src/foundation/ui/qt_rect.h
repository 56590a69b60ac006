// Rectangles from the engine for windows.
#pragma once

#include <QRect>

#include "foundation/controls/rect.h"

inline QRect ToQt(const Rect& rect) {
  return {rect.x, rect.y, rect.width, rect.height};
}
