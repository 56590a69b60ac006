#include "platform/files/entry.h"

#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/test_support.h"

using Entries = PrivateFolders;

TEST_F(Entries, NamesThatAVolumeMayTakeForOneHaveOneKey) {
  const std::string path = "c:\\" + NameFromHost("Dir.") + "\\";
  EXPECT_EQ(SpellingKey(path + NameFromHost("a..")), SpellingKey("c:\\dir\\A"));
  EXPECT_NE(SpellingKey("c:\\a.b"), SpellingKey("c:\\ab"));
  EXPECT_EQ(SpellingKey("/Dir./.b"), SpellingKey("/dir/.B"));
  EXPECT_EQ(SpellingKey("Caf\u00C9"), SpellingKey("cafe\u0301"));
  EXPECT_NE(SpellingKey("\xFF\u00E9"), SpellingKey("\xFE\u00E9"));
}

// Some programs put size and date back after they have written; a backup only adds a name.
TEST_F(Entries, ASecondLookSeesWhatLooksTheSameButWasWritten) {
  const std::string file = Make("a", "old");
  Entry seen, now;
  ASSERT_EQ(StatItself(file, seen), 0);
  ASSERT_EQ(MakeHardLink(file, file + "2"), 0);
  EXPECT_TRUE(StillThere(file, seen));
  ASSERT_EQ(StatItself(file, seen), 0);

  Make("a", "new");
  ASSERT_EQ(SetTime(file, seen.modified), 0);
  EXPECT_EQ(LookAgain(file, seen, now), SecondLook::Touched);
  EXPECT_TRUE(ChangedSince(file, seen));

  ASSERT_EQ(Remove(file), 0);
  EXPECT_FALSE(ChangedSince(file, seen) || StillThere(file, seen));
}
