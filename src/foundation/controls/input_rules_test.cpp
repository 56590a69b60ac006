#include "foundation/controls/input_rules.h"

#include <gtest/gtest.h>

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
  // One mode at a time.
  EXPECT_EQ(ChooseCopyOption(kNoOptionChosen | kModeOverwrite | kProtectedFiles, kModeSkip),
            kModeSkip | kProtectedFiles);
  EXPECT_EQ(ChooseCopyOption(kModeRenameCopied, kModeAsk), 0);
  EXPECT_EQ(ChooseCopyOption(kModeOverwrite | 1, kAlsoProtected), kModeOverwrite | kProtectedFiles);
  EXPECT_EQ(ChooseCopyOption(kModeOverwrite | kProtectedFiles, kAlsoProtected), kModeOverwrite);
}
