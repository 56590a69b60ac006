// Deleting, for good and into the trash, while the world changes.
#include <fcntl.h>
#include <sys/resource.h>

#include "fileops/guards/attack_test_support.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/work_folder.h"
#include "platform/desktop/trash.h"

namespace {

namespace fs = std::filesystem;
using buttons::OneAllSkip;
using buttons::SkipCancel;

TEST_F(Attack, DeletingEntersNoFolderThatWasSwappedForALink) {
  const struct {
    const char *swapped, *foreign;
    bool asksNotEmpty;
  } cases[] = {{"top\\tree\\sub", "foreign\\tree\\sub", false},
               {"top\\tree", "foreign\\tree", false},
               {"top", "foreign", false},
               {"top", "foreign", true},
               {"top\\tree", "foreign\\tree", true}};
  host.AnswerAlways(kFirstAnswer);
  for (const auto& each : cases) {
    for (const std::string top : {"top", "foreign"})
      for (const char* name : {"\\tree\\a", "\\tree\\b", "\\tree\\sub\\c"}) Make(top + name);
    Protect("top\\tree\\a");
    host.meanwhile = [&] { SwapForLink(each.swapped, each.foreign); };
    (void)Delete("top\\tree", {.foldersWithoutAsking = !each.asksNotEmpty});
    EXPECT_EQ(List("foreign"), "tree tree/a tree/b tree/sub tree/sub/c") << each.swapped;
    ASSERT_TRUE(Run("rm -rf top aside foreign"));
  }
}

TEST_F(Attack, NorOneThatTookThePlaceOfTheOneAskedAbout) {
  Make("tree\\a");
  Make("other\\precious");
  host.meanwhile = [&] { ASSERT_TRUE(Run("mv tree aside && mv other tree")); };
  host.AnswerAlways(kFirstAnswer);
  EXPECT_EQ(Delete("tree", {}), kSkipped);
  EXPECT_EQ(List("tree") + List("aside"), "preciousa");
}

TEST_F(Attack, TreesOfAnyDepthAreDeletedWithFewOpenFiles) {
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  const rlimit few{256, before.rlim_max};
  for (bool wipe : {false, true}) {
    MakeFolder("tree");
    int at = open(HostAt("tree").c_str(), O_PATH);
    for (int i = 0; i < 600; ++i) {
      close(openat(at, "file", O_CREAT | O_WRONLY, 0600));
      ASSERT_EQ(mkdirat(at, "one more", 0700), 0);
      close(std::exchange(at, openat(at, "one more", O_PATH)));
    }
    close(at);
    setrlimit(RLIMIT_NOFILE, &few);
    if (wipe) WipeFolder(At("tree"));
    if (!wipe) EXPECT_EQ(Delete("tree"), kDone);
    setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_FALSE(fs::exists(HostAt("tree")));
    ASSERT_TRUE(Run("rm -rf tree"));
  }
}

TEST_F(Attack, AWorkFolderIsWipedAlsoWithoutWritePermission) {
  Make("open\\work\\locked\\deeper\\file");
  ASSERT_TRUE(Run("chmod 0 open/work/locked/deeper && chmod 500 open/work/locked"));
  const bool root = geteuid() == 0;
  if (root) ASSERT_TRUE(Run("chown -R 65534 open && chmod 755 . .."));
  const std::string work = At("open\\work");
  if (root) ASSERT_EQ(seteuid(65534), 0);
  WipeFolder(work);
  if (root) ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(List("open"), "");
}

TEST_F(Attack, AFolderWithProtectedFilesGoesIntoTheTrashWhole) {
  for (const char* name : {"tree\\a", "tree\\git\\object", "tree\\sub\\b"}) Make(name);
  Protect("tree\\git\\object");
  const DeleteRules trash{.recycle = true, .foldersWithoutAsking = true};
  host.Answer(OneAllSkip::kCancel);
  EXPECT_EQ(Delete("tree", trash), kStopped);
  EXPECT_EQ(InTrash(), "");
  host.Answer(OneAllSkip::kThisOne);
  EXPECT_EQ(Delete("tree", trash), kDone);
  ASSERT_EQ(InTrash(), "tree tree/a tree/git tree/git/object tree/sub tree/sub/b");

  // Around a skipped file, all else goes in the largest pieces.
  fs::rename(TrashFolder() + "/files/tree", HostAt("tree"));
  host.Answer(OneAllSkip::kSkip).AnswerAlways(SkipCancel::kSkip);
  EXPECT_EQ(Delete("tree", trash), kSkipped);
  EXPECT_EQ(InTrash() + ", " + List("tree"), "a sub sub/b, git git/object");
}

TEST_F(Attack, TheTrashOfALinkedFolderLiesAtTheTopOfItsVolume) {
  NEEDS(OtherVolume("v"));
  Make("v\\data\\a", "a");
  fs::create_symlink("v/data", HostAt("way"));
  EXPECT_EQ(DeleteOneFile(Begin(), At("way\\a"), true), kDone);
  EXPECT_EQ(List("v\\data"), "");
  EXPECT_NE(Contents("v\\.Trash-" + std::to_string(geteuid()) + "\\info\\a.trashinfo").find("Path=data/a\n"),
            std::string::npos);
}

TEST_F(Attack, TheTrashIsNotPutIntoTheTrash) {
  Make("a", "a");
  ASSERT_EQ(DeleteOneFile(Begin(), At("a"), true), kDone);
  host.AnswerAlways(SkipCancel::kSkip);
  DeleteRules rules{.recycle = true, .foldersWithoutAsking = true};
  for (const std::string& folder : {TrashFolder(), TrashFolder() + "/files", TrashFolder() + "/.."}) {
    EXPECT_EQ(DeleteFolder(Begin(), ProgramPath(fs::weakly_canonical(folder).string()), rules), kSkipped);
    ASSERT_EQ(InTrash(), "a");
  }
  EXPECT_EQ(DeleteOneFile(Begin(), ProgramPath(TrashFolder() + "/files/a"), true), kSkipped);
  EXPECT_EQ(InTrash(), "a");
}

TEST_F(Attack, AnOwnFolderWithoutWritePermissionCanBeMovedAndGoesIntoTheTrash) {
  NEEDS(OtherVolume("v"));
  Make("v\\d\\a");
  MakeFolder("v\\to");
  ASSERT_TRUE(Run("chown -R 65534 v && chmod 555 v/d && chmod 755 . .."));
  ASSERT_EQ(seteuid(65534), 0);
  Begin(kMove);
  const CopyResult moved = Bring("v\\d", "v\\to\\d");
  const CopyResult trashed = Delete("v\\to\\d", {.recycle = true, .foldersWithoutAsking = true});
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(moved, kDone);
  EXPECT_EQ(trashed, kDone);
  EXPECT_EQ(List("v\\.Trash-65534\\files"), "d d/a");
  EXPECT_EQ(Status("v\\.Trash-65534\\files\\d").st_mode & 0777, 0555u);
}

// Where new files belong to root, nobody else can have a trash of his own.
TEST_F(Attack, WhatNoTrashTakesIsDeletedForGoodOnlyWhenTheUserAgrees) {
  for (const char* name : {"real\\a", "real\\tree\\sub\\b", "real\\tree\\c"}) Make(name);
  NEEDS(Mount("view", "bindfs -u root -p a+rwX real") && Run("chmod 755 . .."));
  const DeleteRules trash{.recycle = true, .foldersWithoutAsking = true};
  const auto asUser = [&](const auto& work) {
    EXPECT_EQ(seteuid(65534), 0);
    const CopyResult result = work();
    EXPECT_EQ(seteuid(0), 0);
    return result;
  };
  const auto deleteFile = [&] { return DeleteOneFile(Begin(), At("view\\a"), true); };
  const auto deleteTree = [&] { return Delete("view\\tree", trash); };
  host.Answer(OneAllSkip::kSkip).Answer(OneAllSkip::kCancel);
  EXPECT_EQ(asUser(deleteFile), kSkipped);
  EXPECT_EQ(asUser(deleteTree), kStopped);
  EXPECT_EQ(List("real"), "a tree tree/c tree/sub tree/sub/b");
  EXPECT_TRUE(WasTold("Delete it for good?"));

  MakeFolder("real\\.Trash-65534");  // somebody else's
  host.Answer(OneAllSkip::kThisOne).Answer(OneAllSkip::kThisOne);
  EXPECT_EQ(asUser(deleteFile), kDone);
  EXPECT_EQ(asUser(deleteTree), kDone);
  EXPECT_EQ(List("real"), ".Trash-65534");
}

TEST_F(Attack, NothingIsDeletedForGoodThatWasMovedToANameAfterTheQuestion) {
  for (const char* name : {"top\\a", "top\\b", "top\\d\\x", "other\\a", "other\\d\\x"}) Make(name);
  usleep(20'000);  // a volume's clock ticks slowly
  DeleteJob job{.entries = {{.Name = "a"}, {.Name = "b"}, {.Name = "d", .Attr = attr::kFolder}},
                .folder = At("top"),
                .rules = {.foldersWithoutAsking = true}};
  usleep(20'000);
  ASSERT_TRUE(Run("mv other/a top/a && rm -r top/d && mv other/d top/d && echo saved > top/b"));
  host.Answer(OneAllSkip::kSkip).Answer(OneAllSkip::kSkip);
  Work<tDeleteThread>(job, host);
  EXPECT_EQ(List("top"), "a d d/x");
}

TEST_F(Attack, APauseHoldsTheDeletingOfATree) {
  constexpr int kFiles = 3000;
  for (int i = 0; i < kFiles; ++i) Make("tree\\" + std::to_string(i));
  Progress& progress = *Begin().progress;
  DeleteRules rules{.foldersWithoutAsking = true};
  std::jthread deleting([&] { (void)DeleteTree(*operation, At("tree"), rules); });
  while (progress.State().text.empty()) std::this_thread::yield();
  progress.Pause(true);
  std::error_code gone;
  const bool inTime = std::distance(fs::directory_iterator(HostAt("tree"), gone), {}) > kFiles / 3;
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  EXPECT_TRUE(!inTime || fs::exists(HostAt("tree")));
  progress.Pause(false);
  deleting.join();
  EXPECT_FALSE(fs::exists(HostAt("tree")));
}

}  // namespace
