#include "foundation/controls/input_rules.h"

#include <gtest/gtest.h>

#include "platform/test_support.h"

TEST(InputRules, ChecksumFilesFollowTheirBoxes) {
  std::string name;
  EXPECT_EQ(OneForEach("c:\\a.b\\set.one.md5", true, name), "c:\\a.b\\*.md5");
  EXPECT_EQ(name, "set.one");
  EXPECT_EQ(OneForEach("c:\\a.b\\*.sfv", false, name), "c:\\a.b\\set.one.sfv");
  EXPECT_EQ(ChecksumType("c:\\a.b\\set.sfv", true), "c:\\a.b\\set.md5");
  EXPECT_EQ(ChecksumType("c:\\a.b\\set", true), "c:\\a.b\\set");
}

TEST(InputRules, TreeKeepsTheNameBehindTheFolder) {
  EXPECT_EQ(StartOfTree("c:\\a\\*.txt", false).folder, "c:\\a");
  EXPECT_EQ(StartOfTree("c:\\a\\*.txt", false).carried, "*.txt");
  EXPECT_EQ(StartOfTree("c:\\a", true).carried, "");
  EXPECT_EQ(UnderFolder("c:\\", "x"), "c:\\x");
}

TEST(InputRules, CopyOptions) {
  EXPECT_EQ(ChooseCopyOption(0x8000 | 4 | 0x63, 8), 8 | 0x63);  // one mode at a time
  EXPECT_EQ(ChooseCopyOption(256, 0), 0);
  EXPECT_EQ(ChooseCopyOption(4 | 1, 32), 4 | 0x63);
  EXPECT_EQ(ChooseCopyOption(4 | 0x63, 32), 4);
}

class SavedSearches : public PrivateFolders {};
TEST_F(SavedSearches, OnlyThoseThatSelectByNameAreOffered) {
  IniFile file(
      Make("settings.ini",
           "[searches]\nText_SearchFor=*.txt\nText_SearchFlags=0|0|||||||||1|x\n"
           "big_searchfor=*\nbig_SearchFlags=0|0|||||||||0\nOld_SearchFor=*.bak\n_SearchFor=none\n"));
  EXPECT_EQ(SavedSelections(file), (std::vector<std::string>{"big", "Old"}));
}
