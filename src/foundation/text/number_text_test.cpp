#include "foundation/text/number_text.h"

#include <gtest/gtest.h>

#include "platform/unicode.h"

TEST(NumberText, Separators) {
  const Locale saved = UserLocale();
  Locale locale = saved;
  locale.thousands = "\u202F";  // of three bytes, as in French
  SetLocaleForTests(locale);
  EXPECT_EQ(Int64ToStrSep(1234567), "1\u202F234\u202F567");
  locale.thousands = ".";
  SetLocaleForTests(locale);
  EXPECT_EQ(Int64ToStrSep(999), "999");
  EXPECT_EQ(Int64ToStrSep(1000), "1.000");
  EXPECT_EQ(Int64ToStrSep(-123456), "-123.456");
  EXPECT_EQ(Int64ToStrSep(1234567890), "1.234.567.890");
  locale.thousands = "";
  SetLocaleForTests(locale);
  EXPECT_EQ(Int64ToStrSep(1234567890), "1234567890");
  SetLocaleForTests(saved);
}

TEST(NumberText, RatesAndTimes) {
  EXPECT_EQ(FormatTransferRate(999), "999 bytes/s");
  EXPECT_EQ(FormatTransferRate(1536), "1.5 kbytes/s");
  struct {
    std::int64_t shown, seconds, next;
    const char* text;
  } cases[] = {
      {0, 45, 45, "45 s"},       {0, 170, 170, "3 m"},     {0, 3900, 3900, "1:05 h"},
      {0, 3580, 3580, "1:00 h"}, {100, 200, 111, "2 m"},   {0, 0, 0, ""},
      {7, 0x7FFFFFFF, 7, ""},    {1000, 100, 760, "13 m"}, {1000, 985, 985, "16 m"},
  };
  for (auto& c : cases) {
    std::int64_t shown = c.shown;
    EXPECT_EQ(FormatTimeLeft(shown, c.seconds), c.text) << c.seconds;
    EXPECT_EQ(shown, c.next) << c.seconds;
  }
}

TEST(NumberText, OtherBases) {
  EXPECT_EQ(ParseOctal("  0000 644 \0"), 0644u);
  EXPECT_EQ(ParseOctal("17x7"), 017u);
  EXPECT_EQ(IntToOctal(0644, 7), "0000644");
  EXPECT_EQ(IntToHex(0xCBF4, 8), "0000CBF4");
  EXPECT_EQ(HexToByte("fFg"), 255);
  EXPECT_EQ(HexToByte("g0"), 0);
  EXPECT_EQ(HexWidth64(0xFFFFFFFF), 0);
  EXPECT_EQ(HexWidth64(0x100000000), 9);
  EXPECT_EQ(SafeStrToFloat(" 1.5 "), 1.5);
  EXPECT_EQ(SafeStrToFloat("1.5x"), 0);
}
