// A rectangle in pixels, for code that needs no window.
#pragma once

struct Rect {
  int x = 0, y = 0, width = 0, height = 0;
  int Right() const { return x + width; }  // behind the last pixel
  int Bottom() const { return y + height; }
  bool Empty() const { return width <= 0 || height <= 0; }
  bool operator==(const Rect&) const = default;
};
