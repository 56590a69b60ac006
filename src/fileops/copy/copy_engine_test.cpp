#include "fileops/copy/copy_engine.h"

#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "fileops/test_support.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

constexpr FileTime kThen = 1'000'000'000'123'456'789;

class CopyEngine : public OperationTest {
 protected:
  mode_t ModeOf(std::string_view name) const {
    struct stat status = {};
    lstat(HostAt(name).c_str(), &status);
    return status.st_mode & 07777;
  }
  std::string LinkText(std::string_view name) const {
    char text[4096];
    const ssize_t length = readlink(HostAt(name).c_str(), text, sizeof text);
    return length < 0 ? "<no link>" : std::string(text, length);
  }
  void Link(std::string_view text, std::string_view name) const {
    ASSERT_EQ(symlink(std::string(text).c_str(), HostAt(name).c_str()), 0);
  }
  void HardLink(std::string_view old, std::string_view name) const {
    ASSERT_EQ(link(HostAt(old).c_str(), HostAt(name).c_str()), 0);
  }
  // Every name in the folder, sorted, folders with their contents.
  std::string List(std::string_view folder) const {
    DirReader reader;
    std::string names;
    if (reader.Open(At(folder)) != 0) return "<missing>";
    for (Entry entry; reader.Next(entry) == 0;) {
      if (entry.name == "." || entry.name == "..") continue;
      names += (names.empty() ? "" : " ") + entry.name;
      if (entry.IsFolder() && !entry.link) names += "(" + List(std::string(folder) + "\\" + entry.name) + ")";
    }
    return names;
  }
  CopyResult Bring(std::string_view source, std::string_view target) {
    return BringEntry(*operation, At(source), At(target)).result;
  }
};

}  // namespace

TEST_F(CopyEngine, ACopyIsTheSameFile) {
  Make("a.sh", "#!/bin/sh\n");
  MakeFolder("to");
  ASSERT_EQ(chmod(HostAt("a.sh").c_str(), 06755), 0);
  setxattr(HostAt("a.sh").c_str(), "user.colour", "red", 3, 0);
  ASSERT_EQ(SetAttributes(At("a.sh"), attr::kHidden), 0);
  ASSERT_EQ(SetTime(At("a.sh"), kThen), 0);
  Begin();
  EXPECT_EQ(Bring("a.sh", "to\\b.sh"), kDone);
  EXPECT_EQ(Contents("to\\b.sh"), "#!/bin/sh\n");
  EXPECT_EQ(ModeOf("to\\b.sh") & 06777, 0755u);
  Entry copy;
  ASSERT_EQ(Stat(At("to\\b.sh"), copy), 0);
  EXPECT_EQ(copy.modified, kThen);
  EXPECT_EQ(copy.attr, attr::kHidden | attr::kArchive);
  char value[8];
  EXPECT_EQ(getxattr(HostAt("to\\b.sh").c_str(), "user.colour", value, sizeof value), 3);
  EXPECT_EQ(List("to"), "b.sh");
}

TEST_F(CopyEngine, ProtectedAndPrivateFilesStaySo) {
  Make("a", "x");
  for (mode_t mode : {0400, 0444, 0600, 0000}) {
    if (mode == 0 && geteuid() != 0) break;  // only root can read it
    ASSERT_EQ(chmod(HostAt("a").c_str(), mode), 0);
    Begin(OperationKind::Copy, overwrite::kAll | overwrite::kReadOnly);
    EXPECT_EQ(Bring("a", "b"), kDone);
    EXPECT_EQ(ModeOf("b"), mode);
    EXPECT_EQ(Contents("b"), "x");
  }
}

TEST_F(CopyEngine, AsksBeforeItReplaces) {
  struct {
    int answer;
    const char* target;
    CopyResult result;
  } cases[] = {
      {101, "new", kDone},  {102, "new", kDone},    {103, "old", kSkipped}, {104, "old", kStopped},
      {2, "old", kStopped}, {108, "oldnew", kDone}, {106, "old", kSkipped},
  };
  for (const auto& each : cases) {
    Make("from", "new");
    Make("to", "old");
    host.Answer(each.answer);
    if (each.answer == 108) host.Answer(kYes);
    Begin();
    EXPECT_EQ(Bring("from", "to"), each.result) << each.answer;
    EXPECT_EQ(Contents("to"), each.target) << each.answer;
    EXPECT_EQ(Contents("from"), "new");
    EXPECT_EQ(host.AnswersLeft(), 0);
  }
  EXPECT_EQ(List(""), "from to");
}

TEST_F(CopyEngine, ANewNameIsAskedAboutToo) {
  Make("from", "new");
  Make("to", "old");
  Make("other", "other");
  Begin();
  host.Answer(107).Answer(kOk, "other").Answer(107).Answer(kOk, "free");
  const EntryResult result = BringEntry(*operation, At("from"), At("to"));
  EXPECT_EQ(result.result, kDone);
  EXPECT_EQ(result.target, At("free"));
  EXPECT_EQ(Contents("to") + Contents("other") + Contents("free"), "oldothernew");
}

TEST_F(CopyEngine, ProtectedTargetsAreAskedAboutAndReplacedWithoutTouchingTheirOtherNames) {
  Make("from", "new");
  Make("to", "old");
  HardLink("to", "second");
  ASSERT_EQ(SetAttributes(At("to"), attr::kReadOnly), 0);
  Begin();
  host.Answer(101).Answer(103);
  EXPECT_EQ(Bring("from", "to"), kSkipped);
  EXPECT_EQ(Contents("to"), "old");
  host.Answer(101).Answer(102);
  EXPECT_EQ(Bring("from", "to"), kDone);
  EXPECT_TRUE(operation->flags & overwrite::kReadOnly);
  EXPECT_EQ(Contents("to"), "new");
  EXPECT_EQ(Contents("second"), "old");
  EXPECT_EQ(ModeOf("second") & 0222, 0u);
}

// A file has many names: links, hard links, mounts. None of them may lead to its loss.
TEST_F(CopyEngine, AFileIsNeverCopiedOntoItself) {
  for (OperationKind kind : {OperationKind::Copy, OperationKind::Move}) {
    const bool copy = kind == OperationKind::Copy;
    Make("dir\\file", "precious");
    Link("dir", "way");
    Link("file", "dir\\link");
    HardLink("dir\\file", "dir\\hard");

    // By another path the same entry: a copy is refused, a move is done, nothing is touched.
    Begin(kind, overwrite::kAll);
    if (copy) host.Answer(kOk);
    EXPECT_EQ(Bring("dir\\file", "way\\file"), copy ? kStopped : kDone);
    EXPECT_EQ(Contents("dir\\file"), "precious");

    // A link onto the file that it names.
    host.Answer(kOk);
    EXPECT_EQ(Bring("dir\\link", "dir\\file"), kStopped);
    EXPECT_EQ(Contents("dir\\file"), "precious");
    EXPECT_EQ(LinkText("dir\\file"), "<no link>");

    // Two hard links: an ordinary overwrite.
    EXPECT_EQ(Bring("dir\\hard", "dir\\file"), kDone);
    EXPECT_EQ(Contents("dir\\file"), "precious");
    EXPECT_EQ(Contents("dir\\hard"), copy ? "precious" : "<missing>");
    EXPECT_FALSE(SameFile(At("dir\\hard"), At("dir\\file")));

    // A file onto a link that names it replaces the link.
    EXPECT_EQ(Bring("dir\\file", "dir\\link"), kDone);
    EXPECT_EQ(Contents("dir\\link"), "precious");
    EXPECT_EQ(LinkText("dir\\link"), "<no link>");
    ASSERT_EQ(system(("rm -r " + HostAt("dir") + " " + HostAt("way")).c_str()), 0);
  }
}

TEST_F(CopyEngine, AppendingAFileToItselfIsRefused) {
  Make("a", "x");
  HardLink("a", "b");
  Begin();
  host.Answer(108).Answer(kYes).Answer(kOk);
  EXPECT_EQ(Bring("a", "b"), kStopped);
  EXPECT_EQ(Contents("a"), "x");
}

TEST_F(CopyEngine, CopiesGetFreeNames) {
  Make("a.txt", "1");
  Begin(OperationKind::Copy, overwrite::kRenameCopy);
  EXPECT_EQ(Bring("a.txt", "a.txt"), kDone);
  EXPECT_EQ(Bring("a.txt", "a.txt"), kDone);
  EXPECT_EQ(List(""), "a(2).txt a(3).txt a.txt");
  Make("b.txt", "new");
  Begin(OperationKind::Copy, overwrite::kRenameTarget);
  EXPECT_EQ(Bring("b.txt", "a.txt"), kDone);
  EXPECT_EQ(Contents("a.txt") + Contents("a(4).txt"), "new1");
  // A folder as a whole, not every file in it.
  Make("dir\\x", "x");
  Begin(OperationKind::Copy, overwrite::kRenameCopy);
  EXPECT_EQ(Bring("dir", "dir"), kDone);
  EXPECT_EQ(List("dir") + "," + List("dir(2)"), "x,x");
}

// Masks and search results can bring two sources to one name. "All" does not mean that the first is lost.
TEST_F(CopyEngine, WhatWasJustWrittenIsAskedAboutAgain) {
  for (OperationKind kind : {OperationKind::Copy, OperationKind::Move}) {
    Make("one\\a", "first");
    Make("two\\a", "second");
    Make("a", "old");
    Begin(kind, overwrite::kAll);
    EXPECT_EQ(Bring("one\\a", "a"), kDone);
    host.Answer(103);
    EXPECT_EQ(Bring("two\\a", "a"), kSkipped);
    EXPECT_EQ(Contents("a"), "first");
    EXPECT_EQ(Contents("two\\a"), "second");
  }
}

// FAT does not keep the numbers by which a file is known again.
TEST_F(CopyEngine, ThatHoldsOnVolumesThatNumberTheirFilesAnew) {
  Volume plain;
  ASSERT_EQ(VolumeOf(At(), plain), 0);
  plain.keepsTimesAndRights = false;
  SetVolumeForTests(At(), plain);
  Make("one\\a", "first");
  Make("two\\A", "second");
  Begin(OperationKind::Move, overwrite::kAll);
  EXPECT_EQ(Bring("one\\a", "a"), kDone);
  Make("other", "first");
  ASSERT_EQ(rename(HostAt("other").c_str(), HostAt("a").c_str()), 0);
  host.Answer(103);
  EXPECT_EQ(Bring("two\\A", "a"), kSkipped);
  EXPECT_EQ(Contents("a") + Contents("two\\A"), "firstsecond");
  ForgetVolumesForTests();
}

TEST_F(CopyEngine, LinksAreCopiedAndMovedAsLinks) {
  Make("outside\\file", "x");
  Make("tree\\f", "f");
  Link("../outside", "tree\\folder");
  Link("nowhere", "tree\\dangling");
  Begin();
  EXPECT_EQ(Bring("tree", "copy"), kDone);
  EXPECT_EQ(LinkText("copy\\folder") + LinkText("copy\\dangling"), "../outsidenowhere");
  // A link under the target's name is replaced, what it names stays.
  Make("new", "new");
  Link("outside/file", "old");
  Begin(OperationKind::Copy, overwrite::kAll);
  EXPECT_EQ(Bring("new", "old"), kDone);
  EXPECT_EQ(Contents("old") + Contents("outside\\file"), "newx");
  Begin(OperationKind::Move, overwrite::kAll);
  EXPECT_EQ(Bring("tree\\folder", "old"), kDone);
  EXPECT_EQ(LinkText("old"), "../outside");
  EXPECT_EQ(List("outside"), "file");
  EXPECT_EQ(List("tree"), "dangling f");
}

TEST_F(CopyEngine, ATreeKeepsRightsAndComesWhole) {
  for (int i = 0; i < 700; ++i) Make("tree\\many\\f" + std::to_string(i), std::to_string(i));
  Make("tree\\a\\b\\c\\deep", std::string(3 << 20, 'x'));
  Make("tree\\.hidden", "h");
  MakeFolder("tree\\empty");
  ASSERT_EQ(chmod(HostAt("tree\\a").c_str(), 0700), 0);
  ASSERT_EQ(chmod(HostAt("tree\\a\\b").c_str(), 0500), 0);
  Begin();
  EXPECT_EQ(Bring("tree", "copy"), kDone);
  EXPECT_EQ(List("copy"), List("tree"));
  EXPECT_EQ(system(("diff -r " + HostAt("tree") + " " + HostAt("copy")).c_str()), 0);
  EXPECT_EQ(ModeOf("copy\\a"), 0700u);
  EXPECT_EQ(ModeOf("copy\\a\\b"), 0500u);
  EXPECT_EQ(ModeOf("copy\\.hidden"), ModeOf("tree\\.hidden"));
  EXPECT_LT(listxattr(HostAt("copy\\.hidden").c_str(), nullptr, 0), 1) << "its dot hides it";
  EXPECT_EQ(operation->doneBytes, (3 << 20) + 1 + 10 + 90 * 2 + 600 * 3);
}

TEST_F(CopyEngine, TreesMergeAndAskInTheirOrder) {
  for (OperationKind kind : {OperationKind::Copy, OperationKind::Move}) {
    Make("from\\1", "n1");
    Make("from\\2", "n2");
    Make("from\\3", "n3");
    Make("from\\sub\\4", "n4");
    Make("from\\new\\5", "n5");
    Make("to\\1", "o1");
    Make("to\\3", "o3");
    Make("to\\sub\\4", "o4");
    host.Answer(103).Answer(101).Answer(101);
    const std::size_t before = host.Questions().size();
    Begin(kind);
    EXPECT_EQ(Bring("from", "to"), kSkipped);
    const auto asked = host.Questions();
    ASSERT_EQ(asked.size(), before + 3);
    for (int i = 0; i < 3; ++i)
      EXPECT_NE(asked[before + i].text.find(i == 0   ? "to\\1"
                                            : i == 1 ? "to\\3"
                                                     : "to\\sub\\4"),
                std::string::npos);
    EXPECT_EQ(Contents("to\\1") + Contents("to\\2") + Contents("to\\3") + Contents("to\\sub\\4") +
                  Contents("to\\new\\5"),
              "o1n2n3n4n5");
    if (kind == OperationKind::Move) EXPECT_EQ(List("from"), "1");  // skipped, so its folder stays too
    ASSERT_EQ(system(("rm -r " + HostAt("from") + " " + HostAt("to")).c_str()), 0);
  }
}

TEST_F(CopyEngine, AFolderNeverGoesIntoItself) {
  Make("tree\\sub\\f", "f");
  Link("tree/sub", "way");
  for (OperationKind kind : {OperationKind::Copy, OperationKind::Move}) {
    Begin(kind);
    host.Answer(kOk).Answer(kOk);
    EXPECT_EQ(Bring("tree", "tree\\sub\\tree"), kStopped);
    EXPECT_EQ(Bring("tree", "way\\tree"), kStopped);
    EXPECT_EQ(List("tree"), "sub(f)");
    // An existing subfolder of the target leads back.
    MakeFolder("to");
    if (kind == OperationKind::Copy) Link("../tree/sub", "to\\sub");
    host.Answer(kOk);
    EXPECT_EQ(Bring("tree", "to"), kStopped);
    EXPECT_EQ(List("tree"), "sub(f)");
  }
  EXPECT_EQ(host.AnswersLeft(), 0);
}

TEST_F(CopyEngine, AFolderIsNotMovedOntoALinkToIt) {
  Make("tree\\f", "f");
  MakeFolder("to");
  Link("../tree", "to\\tree");
  Begin(OperationKind::Move);
  host.Answer(kOk);
  EXPECT_EQ(Bring("tree", "to\\tree"), kStopped);
  EXPECT_EQ(List("tree") + LinkText("to\\tree"), "f../tree");
}

TEST_F(CopyEngine, AFilterTakesFilesAndLeavesTheRest) {
  Make("from\\a.txt", "a");
  Make("from\\b.doc", "b");
  Make("from\\sub\\c.txt", "c");
  Begin(OperationKind::Move).filter = EntryFilter("*.txt");
  EXPECT_EQ(Bring("from", "to"), kSkipped);
  EXPECT_EQ(List("to"), "a.txt sub(c.txt)");
  EXPECT_EQ(List("from"), "b.doc");
  Begin().filter = EntryFilter(">no such search");
  EXPECT_EQ(Bring("to", "none"), kSkipped);
  EXPECT_EQ(List("none"), "sub()");
}

TEST_F(CopyEngine, NothingReachesTheNullDevice) {
  Make("dir\\a", "a");
  Begin();
  EXPECT_EQ(BringEntry(*operation, At("dir"), "c:\\nul").result, kDone);
  EXPECT_EQ(BringEntry(*operation, At("dir\\a"), "C:\\NUL").result, kDone);
  Begin(OperationKind::Move);
  host.Answer(kOk);
  EXPECT_EQ(BringEntry(*operation, At("dir"), "c:\\nul").result, kStopped);
  EXPECT_EQ(List("dir"), "a");
}

TEST_F(CopyEngine, AFolderInTheWayIsNeverReplaced) {
  Make("file", "x");
  Make("folder\\kept", "k");
  Begin(OperationKind::Copy, overwrite::kAll);
  host.Answer(101);
  EXPECT_EQ(Bring("file", "folder"), kSkipped);
  host.Answer(kOk);
  EXPECT_EQ(Bring("folder", "file"), kStopped);
  EXPECT_EQ(List(""), "file folder(kept)");
  EXPECT_EQ(Contents("file"), "x");
}

TEST_F(CopyEngine, CommentsTravel) {
  Settings settings = *CurrentSettings();
  settings.copyComments = 2 | 4 | 8;
  SetSettingsForTests(settings);
  Make("from\\a", "a");
  Make("from\\b", "b");
  Make("from\\sub\\c", "c");
  Make("from\\descript.ion", "b about b\r\na about a\r\nsub a folder\r\n");
  Make("from\\sub\\descript.ion", "c about c\r\n");
  Make("to\\z", "z");
  Make("to\\descript.ion", "z about z\r\n");
  Begin(OperationKind::Copy);
  EXPECT_EQ(Bring("from", "to"), kDone);
  operation->Finish();
  EXPECT_EQ(Contents("to\\descript.ion"), "z about z\r\nb about b\r\na about a\r\nsub a folder\r\n");
  EXPECT_EQ(Contents("to\\sub\\descript.ion"), "c about c\r\n");
  EXPECT_EQ(Contents("from\\descript.ion"), "b about b\r\na about a\r\nsub a folder\r\n");

  Begin(OperationKind::Move);
  EXPECT_EQ(Bring("from\\a", "to\\sub\\a"), kDone);
  operation->Finish();
  EXPECT_EQ(Contents("from\\descript.ion"), "b about b\r\nsub a folder\r\n");
  EXPECT_EQ(Contents("to\\sub\\descript.ion"), "c about c\r\na about a\r\n");
  // Only the description file is left: the folder goes.
  MakeFolder("third\\sub");
  Begin(OperationKind::Move);
  EXPECT_EQ(Bring("from", "third"), kDone);
  operation->Finish();
  EXPECT_EQ(List("from"), "<missing>");
  EXPECT_EQ(Contents("third\\descript.ion"), "b about b\r\nsub a folder\r\n");
  SetSettingsForTests({});
}
