#include "foundation/files/entry_target.h"

#include "foundation/test_support.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

TEST(CleanEntryName, LeavesNoWayOut) {
  const struct {
    const char* stored;
    bool backslashSeparates;
    std::string clean;
  } cases[] = {
      {"../../etc/passwd", true, "etc\\passwd"},
      {"C:\\dir\\..\\.\\x", true, "dir\\x"},
      {"//server/share/", true, "server\\share"},
      {"./", true, ""},
      {"a/.. /b", true, "a\\" + NameFromHost(".. ") + "\\b"},
      {"..\\x", false, NameFromHost("..\\x")},
      {"c:/x", false, NameFromHost("c:") + "\\x"},
      {"a:b/10:30.log", true, NameFromHost("a:b") + "\\" + NameFromHost("10:30.log")},
  };
  for (const auto& c : cases) EXPECT_EQ(CleanEntryName(c.stored, c.backslashSeparates), c.clean) << c.stored;
  EXPECT_EQ(PlainName(NameFromHost("a:b?.")), "a_b__");
}

using Targets = PrivateFolders;

TEST_F(Targets, MakesTheWayAndStaysBelowTheFolder) {
  EntryTargets targets;
  EntryTarget target;
  MakeFolder("out\\old");
  ASSERT_EQ(targets.Make(At("out"), "..\\new\\deep/x", EntryTargets::kFile, target), 0);
  EXPECT_EQ(target.path, At("out\\new\\deep\\x"));
  EXPECT_TRUE(target.inNewFolder);
  ASSERT_EQ(targets.Make(At("out"), "old", EntryTargets::kFolder, target), 0);
  EXPECT_FALSE(target.made);
  ASSERT_EQ(targets.Make(At("out"), "new", EntryTargets::kFolder, target), 0);
  EXPECT_TRUE(target.made);
  EXPECT_EQ(targets.Make(At("out"), "..", EntryTargets::kFile, target), io::kBadName);
}

TEST_F(Targets, FollowsTheUsersLinksButNoneOfTheOperation) {
  MakeFolder("out\\real");
  MakeFolder("outside");
  ASSERT_EQ(MakeLink("real", At("out\\own")), 0);
  ASSERT_EQ(MakeLink("new", At("out\\dangling")), 0);
  ScriptedHost host;
  host.AnswerAlways(kYes);
  EntryTargets targets(&host);
  EntryTarget target;
  EXPECT_EQ(targets.Make(At("out"), "own\\x", EntryTargets::kFile, target), 0);

  ASSERT_EQ(MakeLink("../outside", At("out\\new")), 0);
  targets.LinkMade();
  EXPECT_EQ(targets.Make(At("out"), "own\\y", EntryTargets::kFile, target), 0);
  EXPECT_EQ(targets.Make(At("out"), "new\\x", EntryTargets::kFile, target), io::kDenied);
  EXPECT_EQ(targets.Make(At("out"), "dangling\\x", EntryTargets::kFile, target), io::kDenied);

  ASSERT_EQ(Remove(At("out\\own")), 0);
  ASSERT_EQ(MakeLink("../outside", At("out\\own")), 0);
  targets.LinkMade();
  EXPECT_EQ(targets.Make(At("out"), "own\\z", EntryTargets::kFile, target), io::kDenied);
}

TEST_F(Targets, AsksOnceForEachLinkOnTheWay) {
  for (const char* folder : {"out\\real", "outside"}) MakeFolder(folder);
  ASSERT_EQ(MakeLink("../outside", At("out\\a")), 0);
  ASSERT_EQ(MakeLink("real", At("out\\b")), 0);
  ScriptedHost host;
  EntryTargets targets(&host);
  EntryTarget target;
  EXPECT_EQ(targets.Make(At("out"), "real\\x", EntryTargets::kFile, target), 0);
  host.Answer(kYes).Answer(kNo);
  for (int file = 0; file < 2; ++file) {
    EXPECT_EQ(targets.Make(At("out"), "a\\x", EntryTargets::kFile, target), 0);
    EXPECT_EQ(targets.Make(At("out"), "b\\x", EntryTargets::kFile, target), io::kDenied);
    EXPECT_TRUE(target.told);
    targets.LinkMade();
  }
  host.Answer(kNo);
  EXPECT_FALSE(targets.MayEnter(At("out\\b\\")));
  EXPECT_EQ(EntryTargets().Make(At("out"), "a\\x", EntryTargets::kFile, target), io::kDenied);
  EXPECT_FALSE(target.told);
}

}  // namespace
