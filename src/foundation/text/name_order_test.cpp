#include "foundation/text/name_order.h"

#include <gtest/gtest.h>

TEST(NameOrder, Compares) {
  struct {
    NameOrder order;
    const char* a;
    const char* b;
    int result;
  } cases[] = {
      {NameOrder::Locale, "a10", "a2", -1},
      {NameOrder::Locale, "Abc", "abd", -1},
      {NameOrder::Locale, "ABC", "abc", 0},
      {NameOrder::Upper, "a_b", "ab", 1},  // "_" stands behind the capitals
      {NameOrder::Upper, "abc", "ABC", 0},
      {NameOrder::Upper, "z", "Äh", -1},
      {NameOrder::Natural, "a2", "a10", -1},
      {NameOrder::Natural, "a02", "a10", -1},
      {NameOrder::Natural, "a100b", "a20c", 1},
      {NameOrder::Natural, "a 1", "a2", -1},
      {NameOrder::Natural, "a 2", "a1", 1},
      {NameOrder::Natural, "a01", "a1", -1},  // the same number: the locale order decides
      {NameOrder::Natural, "a0", "a00", -1},
      {NameOrder::Natural, "a", "a0", -1},
      {NameOrder::Natural, "a.txt", "a1.txt", -1},
      {NameOrder::Natural, "Ärger 10", "Zebra 2", -1},
      {NameOrder::Natural, "ärger 2", "Ärger 10", -1},
      {NameOrder::Parts,
       "a\x1f"
       "b",
       "a", 1},
      {NameOrder::Parts,
       "a\x1f"
       "b",
       "ab", -1},
      {NameOrder::Parts,
       "a\x1f"
       "c",
       "A\x1f"
       "b",
       1},
      {NameOrder::Parts,
       "a-\x1f"
       "b",
       "a\x1f"
       "c",
       1},
  };
  for (auto& c : cases) {
    EXPECT_EQ(CompareNames(c.a, c.b, c.order), c.result) << c.a << " " << c.b;
    EXPECT_EQ(CompareNames(c.b, c.a, c.order), -c.result) << c.b << " " << c.a;
  }
}

TEST(NameOrder, LongRunsOfDigits) {
  const std::string nines(300, '9'), more = "1" + std::string(300, '0');
  EXPECT_EQ(CompareNames(nines, more, NameOrder::Natural), -1);
  EXPECT_EQ(CompareNames("255" + std::string(252, '0'), std::string(254, '9'), NameOrder::Natural), 1);
}

TEST(NameOrder, FindsIgnoringCase) {
  EXPECT_EQ(FindFolded("größe.TXT", ".txt"), 7u);
  EXPECT_EQ(FindFolded("\xE2\x84\xAA"
                       "elvin-Ä",
                       "ä"),
            9u);  // the sign for kelvin folds to a shorter "k"
  EXPECT_EQ(FindFolded("abc", "d"), std::string::npos);
}
