#include "foundation/text/text_direction.h"

#include <gtest/gtest.h>

TEST(TextDirection, OnlyPathsThatNeedMarksGetThem) {
  const std::string left = "\u200E", begin = "\u2066", end = "\u2069";
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"c:\\a\\äб\\*.*", "c:\\a\\äб\\*.*"},
      {"c:\\שלום\\عالم 1", begin + "c:\\" + left + "שלום\\" + left + "عالم 1" + left + end},
      {"0:/שלום/", begin + "0:/" + left + "שלום/" + left + end},
  };
  for (const auto& [path, shown] : cases) EXPECT_EQ(PathInOrder(path), shown);
}
