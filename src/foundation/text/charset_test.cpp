#include "foundation/text/charset.h"

#include <gtest/gtest.h>

TEST(Charset, NamesInArchives) {
  struct {
    int system;
    const char* bytes;
    bool isUtf8;
    const char* name;
  } cases[] = {
      {0, "\x84.txt", false, "ä.txt"}, {0, "\xE4", false, "õ"},      {11, "\xE4", false, "ä"},
      {11, "\x84\xE1", false, "äß"},   {3, "\xC3\xA4", false, "ä"},  {3, "\x84", false, "\x84"},
      {0, "\xC3\xA4", true, "ä"},      {0, "\xC3\xA4", false, "├ñ"}, {0, "plain", false, "plain"},
  };
  for (auto& c : cases)
    EXPECT_EQ(ArchiveNameToText(c.system, c.bytes, c.isUtf8), c.name) << c.system << c.name;
}
