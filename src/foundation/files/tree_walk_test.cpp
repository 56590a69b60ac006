#include "foundation/files/tree_walk.h"

#include <unistd.h>

#include "foundation/text/path_text.h"
#include "platform/files/changing.h"
#include "platform/test_support.h"

namespace {
class Trees : public PrivateFolders {
 protected:
  // Steps as "+folder file -folder", names below the test's folder; a link ends in "@".
  std::string Steps(TreeWalk walk) {
    std::string steps;
    while (const TreeStep* step = walk.Next()) {
      const char* marks[] = {"", "+", "-", "!"};
      steps += marks[step->kind] + step->path.substr(std::min(At().size() + 1, step->path.size()));
      steps += std::string(step->entry.link ? "@" : "") + (step->complete ? " " : "~ ");
    }
    return steps;
  }
};
}  // namespace

TEST_F(Trees, GivesFoldersAroundTheirContentsAndEntersNoLink) {
  Make("t\\z.txt", "1234");
  Make("t\\b\\deep\\x");
  Make("t\\a");
  MakeFolder("t\\empty");
  Make("outside\\precious");
  ASSERT_EQ(symlink(HostAt("outside").c_str(), HostAt("t\\link").c_str()), 0);
  ASSERT_EQ(symlink("nowhere", HostAt("t\\b\\dangling").c_str()), 0);

  const char* all =
      "+t t\\a t\\link@ t\\z.txt +t\\b t\\b\\dangling@ +t\\b\\deep t\\b\\deep\\x -t\\b\\deep -t\\b "
      "+t\\empty -t\\empty -t ";
  EXPECT_EQ(Steps(TreeWalk(At("t"))), all);
  EXPECT_EQ(Steps(TreeWalk(At("t\\"), {.namesOnly = true})), all);
  EXPECT_EQ(Steps(TreeWalk(At("t\\link"))), "t\\link@ ");
  EXPECT_EQ(Steps(TreeWalk(At("t\\link"), {.enterStart = true})), "+t\\link@ t\\link\\precious -t\\link@ ");
  EXPECT_EQ(Steps(TreeWalk(At("t\\missing"))), "!t\\missing ");
}

TEST_F(Trees, DepthSkippingAndStopping) {
  Make("t\\b\\x");
  Make("t\\c\\y");
  std::stop_source stop;
  TreeWalk walk(At("t"), {.stop = stop.get_token()});
  EXPECT_EQ(walk.Next()->depth, 0);
  const TreeStep* step = walk.Next();
  EXPECT_EQ(step->depth, 1);
  walk.SkipFolder();
  step = walk.Next();
  EXPECT_EQ(step->kind, TreeStep::FolderEnd);
  EXPECT_EQ(step->depth, 1);
  EXPECT_FALSE(step->complete);
  EXPECT_EQ(NameOf(walk.Next()->path), "c");
  step = walk.Next();
  EXPECT_EQ(step->entry.name, "y");
  EXPECT_EQ(step->depth, 2);
  stop.request_stop();
  EXPECT_EQ(walk.Next(), nullptr);
}

TEST_F(Trees, DeletesBehindItselfHoweverDeep) {
  std::string path = "t";
  for (int i = 0; i < 100; i++) path += "\\d";
  Make(path + "\\file");
  for (TreeWalk walk(At("t")); const TreeStep* step = walk.Next();) {
    ASSERT_NE(step->kind, TreeStep::Failed) << step->error;
    if (step->kind == TreeStep::Folder) continue;
    EXPECT_EQ(step->kind == TreeStep::File ? Remove(step->path) : RemoveDir(step->path), 0);
  }
  Entry entry;
  EXPECT_EQ(Stat(At("t"), entry), io::kNotFound);
}

TEST(TreeWalk, AWholeDriveIsWithoutVirtualFileSystems) {
  bool seen = false, entered = false;
  for (TreeWalk walk("c:\\", {.namesOnly = true, .wholeDrive = true}); const TreeStep* step = walk.Next();) {
    if (step->kind == TreeStep::Folder && step->depth == 1 && step->path != "c:\\proc") walk.SkipFolder();
    if (step->path == "c:\\proc") seen = true;
    if (step->path.starts_with("c:\\proc\\")) entered = true;
  }
  EXPECT_TRUE(seen);
  EXPECT_FALSE(entered);
}
