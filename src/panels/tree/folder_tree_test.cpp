#include "panels/tree/folder_tree.h"

#include <unistd.h>

#include "platform/test_support.h"

namespace {

// One row each: indent, "+" or "-" for its box, name, and the levels whose lines go on.
std::string Drawn(const FolderTree& tree) {
  std::string all;
  for (int row = 1; row < tree.Count(); ++row) {
    const TreeRow look = tree.TreeRowOf(row);
    all += std::string(look.depth, ' ') +
           (look.hidden     ? "+"
            : look.expanded ? "-"
                            : "") +
           std::string(tree.Name(row));
    for (int level = 0; level <= look.depth; ++level)
      if (look.HasLine(level)) all += "|" + std::to_string(level);
    all += "\n";
  }
  return all;
}

TEST(FolderTree, SortsFoldersBeforeTheirSubfolders) {
  EXPECT_EQ(InTreeOrder({"b", "a-b", "a\\z\\1", "a\\x", "a", "b", "A b"}),
            (std::vector<std::string>{"a", "a\\x", "a\\z", "a\\z\\1", "A b", "a-b", "b"}));
}

TEST(FolderTree, ExpandsAndCollapses) {
  FolderTree tree("c:\\");
  EXPECT_EQ(tree.Name(0), "c:\\");
  tree.SetSubfolders(0, {{"a", true}, {"b", false}, {"c", true}});
  EXPECT_EQ(Drawn(tree), "+a|0\nb|0\n+c\n");
  tree.SetSubfolders(1, {{"x", true}, {"y", true}});
  tree.SetSubfolders(3, {{"1", false}});
  EXPECT_EQ(Drawn(tree), "-a|0\n +x|0|1\n -y|0\n  1|0\nb|0\n+c\n");
  EXPECT_EQ(tree.FullPath(4), "c:\\a\\y\\1");
  // Once more: one has gone, one is new, what is expanded stays so.
  tree.SetSubfolders(1, {{"new", false}, {"y", true}});
  EXPECT_EQ(Drawn(tree), "-a|0\n new|0|1\n -y|0\n  1|0\nb|0\n+c\n");
  EXPECT_TRUE(tree.Collapse(1));
  EXPECT_FALSE(tree.Collapse(1));
  EXPECT_EQ(Drawn(tree), "+a|0\nb|0\n+c\n");
  tree.SetSubfolders(1, {});
  EXPECT_EQ(Drawn(tree), "a|0\nb|0\n+c\n");
}

TEST(FolderTree, FindsTheNearestFolder) {
  const FolderTree tree("c:\\", {"a", "a\\b", "A", "A\\c"});
  struct {
    const char *path, *found;
  } cases[] = {{"a\\b", "a\\b"}, {"A", "A"}, {"a\\B\\x\\y", "a\\b"}, {"A\\b", "a\\b"}, {"ab", ""}, {"", ""}};
  for (const auto& c : cases) EXPECT_EQ(tree.Path(tree.Find(c.path)), c.found) << c.path;
}

TEST(FolderTree, DrawsVeryDeepFolders) {
  std::string path = "0";
  for (int depth = 1; depth < 100; ++depth) path += "\\" + std::to_string(depth);
  const FolderTree tree("c:\\", InTreeOrder({path, "z"}));
  ASSERT_EQ(tree.Count(), 102);
  EXPECT_EQ(tree.TreeRowOf(100).lines, 1u);
  EXPECT_EQ(tree.TreeRowOf(100).depth, 99);
}

class FolderScan : public PrivateFolders {};

TEST_F(FolderScan, ShowsLinksAndDoesNotEnterThem) {
  MakeFolder("b\\[x] y\\deep");
  MakeFolder(".hidden");
  Make("file");
  Make("b\\file");
  ASSERT_EQ(symlink(HostAt("b").c_str(), HostAt("link").c_str()), 0);
  ASSERT_EQ(symlink("/nowhere", HostAt("dangling").c_str()), 0);
  Progress progress;
  const ScannedTree tree = ScanDirTree(At() + "\\", progress);
  EXPECT_TRUE(tree.complete);
  EXPECT_EQ(tree.folders, (std::vector<std::string>{".hidden", "b", "b\\[x] y", "b\\[x] y\\deep", "link"}));
  std::string level;
  for (const Subfolder& each : ReadSubfolders(At()))
    level += (each.hasSubfolders ? "+" : "") + each.name + " ";
  EXPECT_EQ(level, ".hidden +b +link ");

  progress.Cancel();
  EXPECT_FALSE(ScanDirTree(At() + "\\", progress).complete);
}

}  // namespace
