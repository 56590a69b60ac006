#include "foundation/text/charset.h"

#include <gtest/gtest.h>

#include "platform/unicode.h"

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

TEST(Charset, CodePagesFollowTheLanguage) {
  struct {
    const char* locale;
    const char* ansi;  // the same word in both code pages
    const char* oem;
    const char* word;
  } cases[] = {
      {"C", "\xE4", "\x84", "ä"},
      {"de_DE.UTF-8", "\xF8", "\x9B", "ø"},
      {"ru_RU.UTF-8", "\xC4\xE0", "\x84\xA0", "Да"},
      {"uk", "\xBF", "\xF5", "ї"},
      {"pl_PL", "\xB3\xF3", "\x88\xA2", "łó"},
      {"sr_RS@latin", "\x9A", "\xE7", "š"},
      {"sr_RS", "\xE6", "\xE9", "ж"},
      {"el_GR.UTF-8", "\xE1", "\x98", "α"},
      {"tr_TR.UTF-8", "\xFE", "\x9F", "ş"},
      {"lt_LT", "\xF0", "\xD5", "š"},
      {"he_IL.UTF-8", "\xE0", "\x80", "א"},
      {"ar_EG.UTF-8", "\xC8", "\xA0", "ب"},
      {"th_TH", "\xA1", "\xA1", "ก"},
      {"ja_JP.UTF-8", "\x95\x5C", "\x95\x5C", "表"},
      {"ko_KR.UTF-8", "\xB0\xA1", "\xB0\xA1", "가"},
      {"zh_CN.UTF-8", "\xD6\xD0", "\xD6\xD0", "中"},
      {"zh_TW.UTF-8", "\xA4\xA4", "\xA4\xA4", "中"},
  };
  const Locale saved = UserLocale();
  for (const auto& c : cases) {
    Locale locale = saved;
    locale.codePages = CodePagesOf(c.locale);
    SetLocaleForTests(locale);
    EXPECT_EQ(TextFromFile(c.ansi), c.word) << c.locale;
    EXPECT_EQ(ArchiveNameToText(0, c.oem, false), c.word) << c.locale;
  }
  SetLocaleForTests(saved);
}
