#include "foundation/text/short_text.h"

#include <gtest/gtest.h>

TEST(ShortText, SplitsAndUnescapes) {
  EXPECT_EQ(UnescapeText("a\\tb\\\\n\\n\\x\\"), "a\tb\\n\r\n\\x\\");
  EXPECT_EQ(Split("a..b.", '.'), (std::vector<std::string_view>{"a", "", "b", ""}));
  EXPECT_EQ(RemoveQuotes("\"a b\" c"), "a b c");
}
