#include "foundation/text/wrap_lines.h"

#include <gtest/gtest.h>

TEST(WrapLines, BreaksAtTheLastBlank) {
  EXPECT_EQ(WrapLines("ab cd ef gh", 5), "ab cd\ref gh");
  EXPECT_EQ(WrapLines("äb cd\nef gh ij", 5), "äb cd\nef gh\rij");
  EXPECT_EQ(WrapLines("abcdefgh ij", 5), "abcdefgh\rij");
}
