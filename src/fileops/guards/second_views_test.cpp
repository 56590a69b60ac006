// One folder that is reached by two paths, as through a bind mount, sshfs or a mount that remembers old
// listings.
#include <csignal>
#include <fstream>
#include <future>

#include "fileops/guards/attack_test_support.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/folder_mark.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"

namespace {

namespace fs = std::filesystem;
using buttons::SkipRetrySkipAll;

TEST_F(Attack, TwoViewsOfOneFolderAreOneFolder) {
  Make("real\\a", "precious");
  Make("real\\tree\\sub\\b", "precious");
  NEEDS(Mount("view", "bindfs real"));
  host.AnswerAlways(kOk);
  for (const auto& [from, to] : {std::pair<std::string, std::string>{"view", "real"}, {"real", "view"}}) {
    Begin(kMove, overwrite::kAll);
    EXPECT_EQ(Bring(from + "\\a", to + "\\a"), kDone);
    EXPECT_EQ(Bring(from + "\\tree", to + "\\tree"), kStopped);
    ASSERT_EQ(List("real"), "a tree tree/sub tree/sub/b");
    for (OperationKind kind : kBoth) {
      Begin(kind);
      EXPECT_EQ(Bring(from + "\\tree", to + "\\tree\\sub\\tree"), kStopped);
      ASSERT_EQ(List("real"), "a tree tree/sub tree/sub/b");
    }
  }
  // Two folders that only hold the same name are two.
  Make("other\\a", "new");
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("other\\a", "view\\a"), kDone);
  EXPECT_EQ(Contents("real\\a") + List("other"), "new");
}

TEST_F(Attack, AlsoWhenTheyWereWriteProtectedAtFirst) {
  NEEDS(OtherVolume("real"));
  Make("real\\a", "precious");
  NEEDS(Mount("view", "bindfs real") && Run("mount -o remount,ro real"));
  host.meanwhile = [&] { ASSERT_TRUE(Run("mount -o remount,rw real")); };
  host.Answer(buttons::SkipRetryAbort::kRetry).Answer(kOk);
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("view\\a", "real\\a"), kStopped);
  EXPECT_EQ(Contents("real\\a"), "precious");
}

TEST_F(Attack, OrWhenTheProtectionEndsDuringTheQuestionAboutALink) {
  NEEDS(OtherVolume("real"));
  ASSERT_TRUE(Run("ln -s precious real/link"));
  NEEDS(Mount("view", "bindfs real") && Run("mount -o remount,ro real"));
  host.meanwhile = [&] { ASSERT_TRUE(Run("mount -o remount,rw real")); };
  host.Answer(kOverwrite).AnswerAlways(kOk);
  Begin(kMove);
  Bring("view\\link", "real\\link");
  EXPECT_EQ(List("real"), "link");
}

TEST_F(Attack, OrWhenItEndsInTheMiddleOfAFolder) {
  LetCommentsTravel();
  NEEDS(OtherVolume("real"));
  for (const std::string name : {"x", "y"}) {
    Make("real\\d\\" + name + "\\a");
    MakeFolder("real\\d\\" + name + "\\empty");
    Make("real\\d\\" + name + "\\descript.ion", "empty precious\r\ngone too\r\n");
  }
  const std::string before = List("real");
  NEEDS(Mount("view", "bindfs real") && Run("mount -o remount,ro real"));
  host.meanwhile = [&] { ASSERT_TRUE(Run("mount -o remount,rw real")); };
  host.Answer(kSkip).AnswerAlways(kOk);
  Begin(kMove);
  EXPECT_NE(Bring("view\\d", "real\\d"), kDone);
  operation->Finish();
  EXPECT_EQ(List("real"), before);
  for (const std::string name : {"x", "y"})
    EXPECT_EQ(Contents("real\\d\\" + name + "\\descript.ion"), "empty precious\r\ngone too\r\n");
}

// The move itself makes its source writable.
TEST_F(Attack, OrWhenTheUserMayNotWriteToTheFolder) {
  LetCommentsTravel();
  MakeFolder("real\\d\\empty");
  Make("real\\d\\a");
  Make("real\\d\\descript.ion", "a precious\r\n");
  NEEDS(Mount("view", "bindfs real") &&
        Run("chown -R 65534 real && chmod 555 real real/d && chmod 755 . .."));
  host.AnswerAlways(kOk);
  ASSERT_EQ(seteuid(65534), 0);
  Begin(kMove);
  const CopyResult result = Bring("view\\d", "real\\d");
  operation->Finish();
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(result, kStopped);
  EXPECT_EQ(List("real\\d"), "a descript.ion empty");
}

TEST_F(Attack, AFolderThatIsSwappedBehindAViewIsNotEntered) {
  MakeFolder("real");
  NEEDS(Mount("view", "bindfs -o entry_timeout=60,attr_timeout=60 real"));
  host.AnswerAlways(kFirstAnswer);
  for (const auto& [top, deleted] : {std::pair<std::string, std::string>{"p", "p"}, {"q", "q\\sub"}}) {
    Make("real\\" + top + "\\sub\\a");
    Make("foreign\\sub\\a");
    host.meanwhile = [&, swapped = "real\\" + top] { SwapForLink(swapped, "foreign"); };
    EXPECT_NE(Delete("view\\" + deleted, {}), kDone);
    EXPECT_EQ(List("foreign"), "sub sub/a") << deleted;
    fs::remove_all(HostAt("aside"));
  }
}

TEST_F(Attack, AMountThatHangsHidesNoOtherTrash) {
  MakeFolder("real");
  NEEDS(Mount("share", kDaemonWithPid));
  ASSERT_EQ(Trash(Make("x")), 0);
  const pid_t server = std::stoi(Contents("pid"));
  kill(server, SIGSTOP);
  auto entries = std::async(std::launch::async, [] { return ListTrash().size(); });
  EXPECT_EQ(entries.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  kill(server, SIGCONT);
  EXPECT_GT(entries.get(), 0u);
}

// sshfs dates and gives away the file behind a link.
TEST_F(Attack, ALinkThatArrivesOnSshfsChangesNoFile) {
  MakeFolder("real");
  Make("from\\a", "text");
  NEEDS(Run("touch -d @1200000000 from/a; ln -s a from/link") && Sshfs("view", "real"));
  Begin(kMove);
  EXPECT_EQ(Bring("from", "view\\to"), kDone);
  EXPECT_EQ(Status("real\\to\\a").st_mtime, 1'200'000'000);
}

TEST_F(Attack, AUsersLinkIsHisOwnAlsoOnSshfs) {
  constexpr uid_t kUser = 65534, kEve = 1234;
  NEEDS(geteuid() == 0 && Run("chmod 755 . .."));
  const auto isAnothers = [&](std::string_view link) {
    if (seteuid(kUser) != 0) abort();
    const bool anothers = IsLinkOfAnotherUser(At(link));
    if (seteuid(0) != 0) abort();
    return anothers;
  };
  MakeFolder("home");
  ASSERT_TRUE(Run("ln -s . home/docs && ln -s home/docs way && chown -h 1234 home home/docs"));
  for (const mode_t mode : {0777, 0755}) {
    ASSERT_EQ(chmod(HostAt("home").c_str(), mode), 0);
    EXPECT_TRUE(isAnothers("home\\docs")) << mode;
  }
  for (const auto& [owner, anothers] :
       {std::pair(kUser, false), std::pair(uid_t{0}, false), std::pair(kEve, true)}) {
    ASSERT_EQ(lchown(HostAt("home\\docs").c_str(), owner, owner), 0);
    EXPECT_EQ(isAnothers("home\\docs"), anothers) << owner;
    for (const char* named : {"home/docs", "home/docs/home", "way/home"}) {
      (void)Remove(At("mine"));
      ASSERT_EQ(symlink(named, HostAt("mine").c_str()), 0);
      EXPECT_EQ(isAnothers("mine"), anothers) << "through a link of root to " << named;
    }
  }
  NEEDS(Sshfs("view", "home", "-o allow_other"));
  EXPECT_FALSE(isAnothers("view\\docs")) << "there his number is that of the server";
}

TEST_F(Attack, AFolderDoesNotGoIntoItselfThroughABindMount) {
  Make("D\\a");
  Make("D\\sub\\b");
  NEEDS(Mount("b", "mount --bind D/sub"));
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    Begin(kind);
    EXPECT_EQ(Bring("D", "b\\D"), kStopped);
    ASSERT_EQ(List("D"), "a sub sub/b");
  }
  EXPECT_TRUE(WasTold("to its own subdirectory"));
  // The other way round: the target's folder is mounted inside the source.
  MakeFolder("out");
  NEEDS(Mount("D\\way", "mount --bind out"));
  Begin();
  EXPECT_EQ(Bring("D", "out\\D"), kStopped);
  EXPECT_FALSE(fs::exists(HostAt("out\\D\\way\\D")));
}

// FUSE volumes tell that a file has holes, but not where.
TEST_F(Attack, ACopyFromAViewKeepsHoles) {
  MakeFolder("real");
  ASSERT_TRUE(Run("truncate -s 8M real/f && printf x | dd of=real/f bs=1 seek=4000000 conv=notrunc"));
  NEEDS(Mount("view", "bindfs real"));
  Begin();
  EXPECT_EQ(Bring("view\\f", "copy"), kDone);
  EXPECT_TRUE(Run("cmp real/f copy"));
  EXPECT_LT(Status("copy").st_blocks * 512, 1 << 20);
}

TEST_F(Attack, ALinkDoesNotReplaceItsFileThroughASecondView) {
  Make("real\\a", "precious");
  NEEDS(Mount("view", "bindfs real"));
  MakeFolder("links");
  fs::create_symlink(HostAt("view\\a"), HostAt("links\\a"));
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    Begin(kind, overwrite::kAll);
    EXPECT_EQ(Bring("links\\a", "real\\a"), kStopped);
    ASSERT_FALSE(fs::is_symlink(HostAt("real\\a")));
  }
}

// A view of several volumes shows one device, and their inode numbers.
TEST_F(Attack, TwoFilesWithEqualNumbersAreTwo) {
  NEEDS(OtherVolume("real\\u") && OtherVolume("real\\v"));
  Make("real\\u\\a", "new");
  Make("real\\v\\a", "old");
  for (const char* name : {"real\\u\\d\\b", "real\\v\\d"}) Make(name);
  ASSERT_TRUE(Run("mv real/u/a real/u/d/a"));
  NEEDS(Mount("view", "bindfs real"));
  NEEDS(Status("view\\u\\d\\a").st_ino == Status("view\\v\\a").st_ino);
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("view\\u\\d\\a", "view\\v\\a"), kDone);
  EXPECT_EQ(Contents("real\\u\\d\\a") + Contents("real\\v\\a"), "<missing>new");
}

TEST_F(Attack, NorAreTwoFoldersWithEqualNumbersOne) {
  NEEDS(OtherVolume("real\\u") && OtherVolume("real\\v"));
  Make("real\\u\\a", "new");
  Make("real\\v\\a", "old");
  NEEDS(Mount("view", "bindfs real"));
  NEEDS(Status("view\\u").st_ino == Status("view\\v").st_ino);
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("view\\u\\a", "view\\v\\a"), kDone);
  EXPECT_EQ(List("real"), "u v v/a");
  EXPECT_EQ(Contents("real\\v\\a"), "new");
}

TEST_F(Attack, AFolderDoesNotGoIntoItselfThroughALinkToASecondView) {
  Make("real\\from\\sub\\deeper\\a");
  NEEDS(Mount("view", "bindfs real"));
  MakeFolder("to");
  fs::create_symlink(HostAt("view\\from\\sub\\deeper"), HostAt("to\\sub"));
  host.AnswerAlways(kOk);
  Begin();
  EXPECT_EQ(Bring("real\\from", "to"), kStopped);
  EXPECT_EQ(List("real\\from"), "sub sub/deeper sub/deeper/a");
}

TEST_F(Attack, AViewThatRemembersItsListingsIsStillOneWithItsFolder) {
  for (const std::string cache : {"off", "writes"}) {
    const std::string real = "real-" + cache, view = "view-" + cache;
    Make(real + "\\a", "text");
    Make(real + "\\d\\b", "more");
    NEEDS(RememberingView(view, real, "--vfs-cache-mode " + cache));
    host.AnswerAlways(kOk);
    for (const std::string name : {"\\a", "\\d"}) {
      Begin(kMove, overwrite::kAll);
      (void)Bring(view + name, real + name);
    }
    EXPECT_EQ(Contents(real + "\\a") + Contents(real + "\\d\\b"), "textmore") << cache;
  }
}

TEST_F(Attack, AndWithASecondSuchViewThatMissesTheFile) {
  Make("real\\early", "one");
  NEEDS(RememberingView("to", "real"));
  Make("real\\late", "two");
  NEEDS(RememberingView("from", "real"));
  host.AnswerAlways(SkipRetrySkipAll::kSkip);
  for (const std::string name : {"\\early", "\\late"}) {
    Begin(kMove, overwrite::kAll);
    (void)Bring("from" + name, "to" + name);
  }
  EXPECT_EQ(List("real") + " " + Contents("real\\early") + Contents("real\\late"), "early late onetwo");
}

TEST_F(Attack, WhatChangesBehindARememberingViewDuringAQuestionIsNotLost) {
  for (const char* name : {"real\\out\\a", "real\\out\\b", "out\\b", "in\\a", "in\\b", "real\\in\\b"})
    Make(name, "old");
  NEEDS(RememberingView("view", "real"));
  host.meanwhile = [&] { ASSERT_TRUE(Run("printf er >> real/out/a")); };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("view\\out", "out"), kSkipped);
  EXPECT_EQ(Contents("real\\out\\a"), "older");

  host.meanwhile = [&] { ASSERT_TRUE(Run("rm real/in/a")); };
  host.Answer(kOverwrite).AnswerAlways(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("in", "view\\in"), kSkipped);
  EXPECT_EQ(List("in"), "a");
}

TEST_F(Attack, NorIsANewerTargetBehindItReplacedUnasked) {
  Make("a", "mine");
  Make("real\\a", "old");
  NEEDS(RememberingView("view", "real"));
  host.meanwhile = [&] { ASSERT_TRUE(Run("printf er >> real/a")); };
  host.Answer(kOverwrite).Answer(kSkip);
  Begin();
  EXPECT_EQ(Bring("a", "view\\a"), kSkipped);
  EXPECT_EQ(Contents("real\\a"), "older");
}

TEST_F(Attack, AFolderIsOneWithAViewThatHoldsNewFilesBack) {
  Make("real\\a", "text");
  NEEDS(RememberingView("view", "real", "--vfs-cache-mode writes"));
  Begin(kMove, overwrite::kAll);
  (void)Bring("real\\a", "view\\a");
  EXPECT_EQ(Contents("real\\a"), "text");
}

TEST_F(Attack, NoMarkIsLeftInAView) {
  Make("real\\a", "text");
  NEEDS(RememberingView("view", "real"));
  for (int i = 0; i < 200; ++i) EXPECT_TRUE(FolderMark(At("view")).ShowsIn(At("view")));
  EXPECT_EQ(List("real"), "a");
}

// As in a pool of disks.
TEST_F(Attack, TwoFilesWithEqualNumbersInOneFolderAreTwoEntries) {
  NEEDS(OtherVolume("real") && OtherVolume("other"));
  Make("real\\a", "one");
  Make("other\\b", "two");
  Make("real\\b", "");
  NEEDS(Run("mount --bind other/b real/b") && Mount("view", "bindfs real"));
  NEEDS(Status("view\\a").st_ino == Status("view\\b").st_ino);
  host.AnswerAlways(SkipRetrySkipAll::kSkip);
  Begin(kMove, overwrite::kSkipExisting);
  EXPECT_EQ(Bring("view\\a", "view\\b"), kSkipped);
}

TEST_F(Attack, ATargetThatChangesBehindAViewWhileItsSuccessorIsWrittenIsAskedAboutAgain) {
  Make("a", std::string(1'000'000, 'x'));
  Make("real\\a", "old");
  NEEDS(RememberingView("view", "real"));
  host.Answer(kOverwrite).Answer(kSkip);
  // No child process: when it closes the files that it inherits, this view ends their upload.
  const auto append = [&] {
    std::ofstream(HostAt("real\\a"), std::ios::app) << "er";
    usleep(250'000);
  };
  EXPECT_EQ(BringMeddled(Begin(), "a", "view\\a", append), kSkipped);
  EXPECT_TRUE(Contents("real\\a") == "older");
}

TEST_F(Attack, AllOlderDoesNotBelieveTheDateThatAViewRemembers) {
  for (const char* name : {"a", "b"}) Make(name, "mine");
  for (const char* name : {"real\\a", "real\\b"}) Make(name, "old");
  ASSERT_TRUE(Run("touch -d 2010-01-01 real/a real/b && touch -d 2020-01-01 a b"));
  NEEDS(RememberingView("view", "real"));
  ASSERT_TRUE(Run("printf er >> real/a"));
  host.AnswerAlways(kSkip);
  Begin(kMove, overwrite::kOlder);
  EXPECT_EQ(Bring("a", "view\\a"), kSkipped);
  EXPECT_EQ(Bring("b", "view\\b"), kDone);
  EXPECT_EQ(Contents("real\\a") + Contents("real\\b"), "oldermine");
}

TEST_F(Attack, AFileThatAViewRemembersAsEmptyIsNotDeletedWithContents) {
  for (const char* name : {"real\\filled", "real\\empty"}) Make(name, "");
  NEEDS(RememberingView("view", "real"));
  ASSERT_TRUE(Run("printf new > real/filled"));
  host.Answer(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("view\\filled", "filled"), kSkipped);
  EXPECT_EQ(Bring("view\\empty", "empty"), kDone);
  EXPECT_EQ(List("real"), "filled");
  EXPECT_EQ(Contents("real\\filled"), "new");
}

TEST_F(Attack, NothingIsAppendedToWhatAViewRemembersOfAFile) {
  Make("a", "mine");
  Make("real\\a", "old");
  NEEDS(RememberingView("view", "real", "--vfs-cache-mode writes"));
  ASSERT_TRUE(Run("printf er >> real/a"));
  host.Answer(kAppend).Answer(kYes).AnswerAlways(kCancel);
  Begin();
  EXPECT_NE(Bring("a", "view\\a"), kDone);
  EXPECT_EQ(Contents("real\\a"), "older");
}

}  // namespace
