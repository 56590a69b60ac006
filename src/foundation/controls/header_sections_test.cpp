#include "foundation/controls/header_sections.h"

#include <gtest/gtest.h>

TEST(HeaderSections, BordersAreNoPlaceToClick) {
  const std::vector<int> widths = {100, 50, 0, 30};
  struct {
    int x, section, border;
  } cases[] = {
      {3, -1, -1},  {4, 0, -1},   {96, 0, -1},  {97, -1, 0},  {103, -1, 0},
      {104, 1, -1}, {148, -1, 2}, {170, 3, -1}, {180, -1, 3}, {300, -1, -1},
  };
  for (auto& c : cases) {
    EXPECT_EQ(HeaderSectionAt(widths, c.x), c.section) << c.x;
    EXPECT_EQ(HeaderBorderAt(widths, c.x), c.border) << c.x;
  }
  EXPECT_EQ(ResizeSection(widths, 1, 20), (std::vector<int>{100, 70, 0, 30}));
  EXPECT_EQ(ResizeSection(widths, 1, -200), (std::vector<int>{100, 0, 0, 30}));
}
