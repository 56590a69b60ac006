#include "foundation/text/mask_list.h"

#include <gtest/gtest.h>

TEST(MaskList, OneMask) {
  struct {
    const char* mask;
    const char* name;
    bool taken;
  } cases[] = {
      {"*", "", true},
      {"", "", true},
      {"", "a", false},
      {"*.*", "README", true},
      {"*.txt", "A.TXT", true},
      {"*.txt", "a.txt.bak", false},
      {"a?c", "ac", false},
      {"b?r.txt", "BÄR.TXT", true},
      {"x.*", "x", true},
      {"x.*", "xy", false},
      {"*.", "README", true},
      {"*.", "A.B", false},
      {"a.*.", "a.b", true},
      {"*ab*abc", "ab-ab-abab-abc", true},
      {"*a*b", "aaaaaaaaaaaaaaaaaaaaaaaaac", false},
      {"a\xEF\x80\xAA.txt", "a\xEF\x80\xAA.txt", true},  // a file whose name holds a "*"
      {"a\xEF\x80\xAA.txt", "abc.txt", false},
      {"a*.txt", "a\xEF\x80\xAA.txt", true},
      {"*Über?", "u\u0308bera", true},  // two spellings of one letter
      {"U\u0308*", "über", true},
      {"?ber", "u\u0308ber", true},
  };
  for (auto& c : cases)
    EXPECT_EQ(Mask(c.mask).Matches(FoldedName(c.name)), c.taken) << c.mask << " " << c.name;
}

TEST(MaskList, TakesAndExcludes) {
  struct {
    const char* masks;
    const char* name;
    bool folder;
    bool taken;
  } cases[] = {
      {"*.txt | old*", "older.txt", false, false},
      {"*.c *.h", "a.h", false, true},
      {"*.c;*.h", "a.txt", false, false},
      {"*.* | *.bak", "a.bak", false, false},
      {"| *.bak", "a.txt", false, true},
      {"| *.bak", "a.bak", false, false},
      {"\"my file.*\";*.c", "My File.txt", false, true},
      {"\"my file.*\";*.c", "a.c", false, true},
      {"\"my file.*\" *.c", "file.txt", false, false},
      {"src\\", "a.txt", false, true},  // folder masks say nothing about files
      {"*.* | temp\\", "temp", false, true},
      {"*.* | temp\\", "TEMP", true, false},
      {"*.* | \"my temp\\\"", "my temp", true, false},
      {"*.txt", "src", true, true},  // and file masks nothing about folders
      {"src\\ *.txt", "lib", true, false},
      {"sub\\*.txt", "a.txt", false, false},
  };
  for (auto& c : cases)
    EXPECT_EQ(MaskList(c.masks).Matches(c.name, c.folder), c.taken) << c.masks << " " << c.name;
}

TEST(MaskList, ExclusionsCountHoweverLongTheList) {
  std::string text = "*.* |";
  for (int i = 0; i < 200; ++i) text += " file" + std::to_string(i) + ".txt";
  EXPECT_FALSE(MaskList(text).Matches("file199.txt"));
}

TEST(MaskList, FoldersOnTheWay) {
  const MaskList masks("*.* | temp\\ .git\\");
  EXPECT_TRUE(masks.MatchesFolders("src\\lib\\temp"));
  EXPECT_FALSE(masks.MatchesFolders("src\\Temp\\a.txt"));
}
