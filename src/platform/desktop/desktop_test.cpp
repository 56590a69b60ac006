#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "platform/desktop/access_list.h"
#include "platform/desktop/network.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/test_support.h"
#include "platform/unicode.h"

namespace {

using Desktop = PrivateFolders;

TEST_F(Desktop, AToolGetsItsInputAndIsHeard) {
  const ToolResult result = RunTool(Tool("sh", {"-c", "cat; echo bad >&2; exit 3"}), {.input = "secret "});
  EXPECT_EQ(result.output, "secret bad\n");
  EXPECT_EQ(result.exitCode, 3);
  EXPECT_EQ(RunTool(Tool("no-such-tool")).error, io::kNotFound);
  EXPECT_EQ(RunTool(Tool("sleep", {"20"}), {.limitMs = 50}).error, io::kAborted);
}

TEST_F(Desktop, OnlyTheMarkMeansStarted) {
  EXPECT_EQ(StartAs(ProgramPath("/bin/true"), "-c", "").error, io::kBadName);
  if (geteuid() != 0) GTEST_SKIP() << "needs a password";
  EXPECT_TRUE(StartAs(ProgramPath("/bin/true"), "root", "").Done());
  EXPECT_FALSE(StartAs(Make("no; true"), "root", "").Done());
  EXPECT_FALSE(StartAs(ProgramPath("/bin/true"), "zarvane-started", "").Done());
}

TEST_F(Desktop, AnAddressCannotBecomeAnOption) {
  EXPECT_EQ(ParseShareAddress("\\\\host\\my share\\")->Source(), "//host/my share");
  EXPECT_EQ(ParseShareAddress("host:/a/b")->Source(), "host:/a/b");
  for (const char* bad :
       {"\\\\-o\\x", "\\\\h\\x,uid=0", "\\\\h,a\\x", "\\\\h", "\\\\h\\..", "-t:/x", "h:/x\n", "c:\\x"})
    EXPECT_FALSE(ParseShareAddress(bad)) << bad;
  EXPECT_FALSE(IsUsableLogin({"me,suid", ""}));
  EXPECT_FALSE(IsUsableLogin({"me", "a\nusername=b"}));
}

TEST_F(Desktop, AddingAUserOpensNothingToTheGroup) {
  const std::string file = Make("file");
  chmod(HostAt("file").c_str(), 01600);
  if (!RunTool(Tool("setfacl", {"-m", "u:4001:r", HostAt("file")})).Done())
    GTEST_SKIP() << "no access lists here";
  Rights rights;
  ASSERT_EQ(ReadRights(file, rights), 0);
  ASSERT_EQ(ChangeRights(file, rights, {.mode = {.clear = 01000}, .named = {{{false, 4002}, {.set = 6}}}}),
            0);
  EXPECT_EQ(RunTool(Tool("getfacl", {"-cnp", HostAt("file")})).output,
            "user::rw-\nuser:4001:r--\nuser:4002:rw-\ngroup::---\nmask::rw-\nother::---\n\n");
  ASSERT_EQ(ChangeRights(file, rights, {.removed = {{false, 4001}, {false, 4002}}}), 0);
  ASSERT_EQ(ReadRights(file, rights), 0);
  EXPECT_EQ(rights.mode, 01600u);
  EXPECT_TRUE(rights.named.empty());
}

TEST_F(Desktop, RightsGoOnlyToTheFileThatWasShown) {
  const std::string file = Make("file"), secret = Make("secret");
  chmod(HostAt("secret").c_str(), 0600);
  Rights rights;
  ASSERT_EQ(ReadRights(file, rights), 0);
  ASSERT_EQ(Remove(file), 0);
  ASSERT_EQ(MakeLink("secret", file), 0);
  EXPECT_EQ(ChangeRights(file, rights, {.mode = {.set = 4}}), io::kNotFound);
  ASSERT_EQ(ReadRights(secret, rights), 0);
  EXPECT_EQ(rights.mode, 0600u);
  EXPECT_EQ(ChangeRights(file, rights, {.group = getegid(), .mode = {.set = 4}}), 0);
}

TEST_F(Desktop, TheTrashRemembersUntilTheEntryHasGone) {
  const std::string file = Make("a\\" + NameFromHost("b%20 \xFF"));
  ASSERT_EQ(Trash(file), 0);
  const std::vector<TrashEntry> entries = ListTrash();
  const auto entry = std::ranges::find(entries, NameFromHost("b%20 \xFF"), &TrashEntry::name);
  ASSERT_NE(entry, entries.end());
  ForgetTrashed(entry->path);
  EXPECT_EQ(OriginOfTrashed(entry->path), file);
  ASSERT_EQ(Remove(entry->path), 0);
  ForgetTrashed(entry->path);
  EXPECT_EQ(OriginOfTrashed(entry->path), "");
}

TEST_F(Desktop, EveryTrashThatTakesFilesIsListed) {
  // Long names are cut between two letters.
  const std::string memory = "c:\\dev\\shm";
  std::string letters = "x";
  while (letters.size() < 250) letters += "\xC3\xA4";
  for (const std::string& path : {memory + "\\" + letters, Make(letters)}) {
    ASSERT_EQ(ReplaceContents(path, "text"), 0);
    ASSERT_EQ(Trash(path), 0);
    const std::vector<TrashEntry> entries = ListTrash();
    const auto entry =
        std::ranges::find(entries, path, [](auto& each) { return OriginOfTrashed(each.path); });
    ASSERT_NE(entry, entries.end()) << path;
    EXPECT_TRUE(IsUtf8(HostPath(entry->path)));
    ASSERT_EQ(Remove(entry->path), 0);
    ForgetTrashed(entry->path);
  }
}

TEST_F(Desktop, NothingIsRestoredOutOfItsVolume) {
  const std::string entry = Make("stick\\.Trash-0\\files\\x");
  ASSERT_EQ(MakeLink(HostAt(), At("stick\\out")), 0);
  const auto originFor = [&](const std::string& path) {
    Make("stick\\.Trash-0\\info\\x.trashinfo", "[Trash Info]\nPath=" + path + "\n");
    return OriginOfTrashed(entry);
  };
  EXPECT_EQ(originFor("new/x"), At("stick\\new\\x"));
  for (const std::string& path :
       std::vector<std::string>{"../x", "a/%2E%2E/%2E%2E/x", HostAt("x"), "out/x", "out/new/x", "a%00/x"})
    EXPECT_EQ(originFor(path), "") << path;
}

TEST_F(Desktop, NoFolderIsRestoredThroughALink) {
  Make("stick\\.Trash-0\\files\\x\\sub\\planted"), Make("stick\\plain\\sub\\kept"), Make("stick\\deep\\kept");
  ASSERT_EQ(MakeLink(HostAt(), At("stick\\out")) | MakeLink(HostAt(), At("stick\\deep\\sub")), 0);
  for (const std::string path : {"plain", "out", "deep"}) {
    Make("stick\\.Trash-0\\info\\x.trashinfo", "[Trash Info]\nPath=" + path + "\n");
    EXPECT_EQ(OriginOfTrashed(At("stick\\.Trash-0\\files\\x")).empty(), path != "plain") << path;
  }
}

}  // namespace
