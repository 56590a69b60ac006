#include "fileops/shell/file_verbs.h"

#include "platform/registry.h"
#include "platform/test_support.h"

using FileVerbs = PrivateFolders;

TEST_F(FileVerbs, AreThoseOfTheTypeButOpenAndPrint) {
  ASSERT_EQ(FileTypes().Set(".zvt", "", "zvtfile"), 0);
  for (const std::string verb : {"open", "edit", "Print", "preview"})
    ASSERT_EQ(FileTypes().Set("zvtfile\\shell\\" + verb + "\\command", "", "true"), 0);
  ASSERT_EQ(FileTypes().Set("zvtfile\\shell\\edit", "", "&Change"), 0);
  std::string listed;
  for (const FileVerb& each : VerbsOf({.Name = "a.zvt"})) listed += each.verb + "=" + each.caption + " ";
  EXPECT_EQ(listed, "edit=&Change preview=preview ");
  EXPECT_TRUE(VerbsOf({.Name = "zvt"}).empty());
}
