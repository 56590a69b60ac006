// What the mouse does to the header of a list: a click on a section, or dragging a border to resize the one
// before it.
#pragma once

#include <vector>

constexpr int kHeaderMargin = 4;  // pixels on each side of a border that belong to it

int HeaderSectionAt(const std::vector<int>& widths, int x);  // -1 near a border and behind the last section
int HeaderBorderAt(const std::vector<int>& widths, int x);   // the section that ends there, or -1
// The widths while the border of that section is dragged by so many pixels. Later sections move along.
std::vector<int> ResizeSection(std::vector<int> widths, int section, int by);
