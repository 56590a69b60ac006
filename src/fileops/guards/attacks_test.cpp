// Something is looked at, time passes, and the world has changed: while a question is open, by a second
// operation, or because one folder has two names.
#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <thread>

#include "fileops/attributes.h"
#include "fileops/copy/copy_plan.h"
#include "fileops/copy/copy_worker.h"
#include "fileops/delete/delete_worker.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "fileops/test_support.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/work_folder.h"
#include "foundation/settings.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/folder_mark.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"

namespace {

namespace fs = std::filesystem;
using buttons::OneAllSkip;
using buttons::SkipCancel;
using buttons::SkipRetrySkipAll;

constexpr char kTrash[] = "..\\home\\.local\\share\\Trash";

class Attack : public PrivateFolders {
 protected:
  ~Attack() override {
    operation.reset();
    for (; !mounts_.empty(); mounts_.pop_back()) umount2(mounts_.back().c_str(), MNT_DETACH);
    SetSettingsForTests({});
  }

  Operation& Begin(OperationKind kind = OperationKind::Copy, std::uint32_t flags = 0) {
    operation = std::make_unique<Operation>(host, std::make_shared<Progress>());
    operation->kind = kind;
    operation->flags = flags;
    return *operation;
  }
  CopyResult Bring(std::string_view source, std::string_view target) {
    return BringEntry(*operation, At(source), At(target)).result;
  }
  // Changes the world during a pause in the middle of the file.
  CopyResult BringMeddled(Operation& running, std::string_view source, std::string_view target,
                          const std::function<void()>& meanwhile) {
    Progress& progress = *running.progress;
    progress.SetSpeedLimit(10'000);
    const std::jthread other([&](const std::stop_token& stop) {
      while (progress.State().percent <= 0 && !stop.stop_requested()) usleep(1000);
      progress.Pause(true);
      meanwhile();
      progress.SetSpeedLimit(0);
      progress.Pause(false);
    });
    return Bring(source, target);
  }
  CopyResult Delete(std::string_view folder, DeleteRules rules = {.foldersWithoutAsking = true}) {
    return DeleteFolder(Begin(), At(folder), rules);
  }

  // Runs a shell command in the test's folder.
  bool Run(const std::string& command) const {
    return system(("cd " + HostAt() + " && (" + command + ") >/dev/null 2>&1").c_str()) == 0;
  }
  // False: this machine cannot.
  bool Mount(std::string_view folder, const std::string& command) {
    MakeFolder(folder);
    if (!Run(command + " " + HostAt(folder))) return false;
    mounts_.push_back(HostAt(folder));
    return true;
  }
  bool OtherVolume(std::string_view folder, const std::string& size = "64m") {
    return Mount(folder, "mount -t tmpfs -o size=" + size + " tmpfs");
  }
  // The loop device goes with its last user.
  bool ExFat(std::string_view folder) {
    MakeFolder(folder);
    mounts_.push_back(HostAt(folder));
    return Run(
        "truncate -s 16M image && mkfs.exfat image && loop=$(losetup -f --show image) && "
        "{ mount.exfat-fuse $loop " +
        HostAt(folder) + "; made=$?; losetup -d $loop; exit $made; }");
  }
  // A view that lists each folder once, and does not see what changes behind it.
  bool RememberingView(std::string_view folder, std::string_view real, const std::string& options = {}) {
    if (!Mount(folder, "rclone mount --daemon " + options + " " + HostAt(real))) return false;
    for (int i = 0; i < 3000 && List(folder).empty(); ++i) usleep(10'000);
    return !List(folder).empty();
  }
  // Without a network.
  bool Sshfs(std::string_view folder, std::string_view real, const std::string& options = {}) {
    Make("server", "#!/bin/sh\nexec /usr/lib/openssh/sftp-server\n");
    return Run("chmod +x server") &&
           Mount(folder, "sshfs " + options + " -o ssh_command=" + HostAt("server") + " x:" + HostAt(real));
  }
  void SwapForLink(std::string_view folder, std::string_view foreign) const {
    fs::rename(HostAt(folder), HostAt("aside"));
    fs::create_symlink(HostAt(foreign), HostAt(folder));
  }
  static void LetCommentsTravel() {
    Settings settings = *CurrentSettings();
    settings.copyComments = 2 | 8;  // descript.ion only, and comments travel
    SetSettingsForTests(settings);
  }
  void Protect(std::string_view file) const { ASSERT_EQ(chmod(HostAt(file).c_str(), 0444), 0); }
  struct stat Status(std::string_view name) const {
    struct stat status = {};
    lstat(HostAt(name).c_str(), &status);
    return status;
  }
  // Every name below the folder, sorted.
  std::string List(std::string_view folder) const {
    std::set<std::string> names;
    std::error_code missing;
    for (const auto& each : fs::recursive_directory_iterator(HostAt(folder), missing))
      names.insert(each.path().lexically_relative(HostAt(folder)));
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : " ") + name;
    return text.substr(0, 300);
  }
  std::string TrashFolder() const { return fs::weakly_canonical(HostAt(kTrash)); }
  std::string InTrash() const { return List(std::string(kTrash) + "\\files"); }
  bool WasTold(std::string_view words) const {
    for (const auto& asked : host.Questions())
      if (asked.text.find(words) != std::string::npos) return true;
    return false;
  }

  ScriptedHost host;
  std::unique_ptr<Operation> operation;

 private:
  std::vector<std::string> mounts_;
};

#define NEEDS(mounted) \
  if (!(mounted)) GTEST_SKIP() << "this machine cannot: " #mounted

constexpr OperationKind kMove = OperationKind::Move, kBoth[] = {OperationKind::Copy, kMove};

template <class Worker, class Job>
std::vector<EntryStates::State> Work(Job job, OperationHost& host) {
  const auto worker = std::make_shared<Worker>(std::move(job), host, std::make_shared<Progress>());
  worker->Resume();
  worker->WaitFor();
  return worker->Notes().States();
}

}  // namespace

TEST_F(Attack, ASourceStaysWhenItsCopyIsGoneOrChanged) {
  NEEDS(OtherVolume("v"));
  Make("from\\a", "new");
  Make("v\\to\\a", "old");
  for (int i = 0; i < 100; ++i) Make("from\\s" + std::to_string(i), "small");
  host.meanwhile = [&] { ASSERT_TRUE(Run("rm v/to/s[1-9]* && echo other > v/to/s0")); };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkipAll);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  for (int i = 0; i < 100; ++i) ASSERT_EQ(Contents("from\\s" + std::to_string(i)), "small");
  EXPECT_EQ(Contents("from\\a") + Contents("v\\to\\a"), "<missing>new");
}

TEST_F(Attack, NorDoesItGoAfterTheQuestionAboutItself) {
  NEEDS(OtherVolume("v"));
  for (const char* change : {"rm -f v/a", "rm -f a v/a && printf text > a"}) {
    Make("a", "text");
    Protect("a");
    host.meanwhile = [&] { ASSERT_TRUE(Run(change)); };
    host.Answer(OneAllSkip::kThisOne).AnswerAlways(SkipRetrySkipAll::kSkip);
    Begin(kMove);
    EXPECT_EQ(Bring("a", "v\\a"), kSkipped);
    EXPECT_EQ(Contents("a"), "text") << change;
    fs::remove(HostAt("a"));
  }
}

TEST_F(Attack, SelectedFilesWhoseCopyIsGoneAreNotShownAsDone) {
  NEEDS(OtherVolume("v"));
  for (const char* name : {"a", "b", "c", "v\\c"}) Make(name, name);
  host.meanwhile = [&] { fs::remove(HostAt("v\\a")); };
  host.Answer(kOverwrite).AnswerAlways(SkipRetrySkipAll::kSkip);
  const auto states = Work<tCopyMoveThread>(CopyJob{.kind = kMove,
                                                    .entries = {{.Name = "a"}, {.Name = "b"}, {.Name = "c"}},
                                                    .sourceFolder = At(),
                                                    .targetFolder = At("v")},
                                            host);
  EXPECT_EQ(states, (std::vector{EntryStates::Skipped, EntryStates::Done, EntryStates::Done}));
  EXPECT_EQ(Contents("a") + Contents("b") + Contents("v\\b"), "a<missing>b");
}

TEST_F(Attack, AMoveBackBetweenTheLookAndTheDeedLosesNothing) {
  NEEDS(OtherVolume("v"));
  Make("a", "text");
  Protect("a");
  host.meanwhile = [&] {
    Operation back(host, std::make_shared<Progress>());
    back.kind = kMove;
    back.flags = overwrite::kAll | overwrite::kReadOnly | overwrite::kDeleteReadOnly;
    EXPECT_EQ(BringEntry(back, At("v\\a"), At("a")).result, kDone);
  };
  host.AnswerAlways(kFirstAnswer);
  Begin(kMove);
  EXPECT_EQ(Bring("a", "v\\a"), kSkipped);
  EXPECT_EQ(Contents("a"), "text");
}

TEST_F(Attack, TwoOpposedMovesLeaveEveryFileSomewhere) {
  NEEDS(OtherVolume("u") && OtherVolume("v"));
  constexpr int kFiles = 600;
  for (int round = 0; round < 6; ++round) {
    for (int i = 0; i < kFiles; ++i) Make((i % 2 ? "u\\d\\" : "v\\d\\") + std::to_string(i), "text");
    const auto move = [&](const char* from, const char* to) {
      ScriptedHost user;
      user.AnswerAlways(kFirstAnswer);
      Operation each(user, std::make_shared<Progress>());
      each.kind = kMove;
      each.flags = overwrite::kAll;
      (void)BringEntry(each, At(from), At(to));
    };
    std::thread other(move, "u\\d", "v\\d");
    move("v\\d", "u\\d");
    other.join();
    for (int i = 0; i < kFiles; ++i) {
      const std::string name = std::to_string(i);
      ASSERT_TRUE(Contents("u\\d\\" + name) == "text" || Contents("v\\d\\" + name) == "text") << name;
    }
    ASSERT_TRUE(Run("rm -rf u/d v/d"));
  }
}

TEST_F(Attack, ATargetThatChangesDuringTheQuestionIsAskedAboutAgain) {
  for (OperationKind kind : kBoth) {
    for (int answer : {kOverwrite, kAppend}) {
      if (answer == kAppend && kind == kMove) continue;
      Make("a", "new");
      Make("b", "old");
      host.meanwhile = [&] { Make("b", "saved just now"); };
      host.Answer(answer);
      if (answer == kAppend) host.Answer(kYes);
      host.Answer(kSkip);
      Begin(kind);
      EXPECT_EQ(Bring("a", "b"), kSkipped);
      EXPECT_EQ(Contents("b"), "saved just now");
    }
  }
}

TEST_F(Attack, OverwriteAllSparesWhatIsSavedWhileTheCopyIsWritten) {
  NEEDS(OtherVolume("v"));
  for (OperationKind kind : kBoth) {
    for (const char* before : {"old", ""}) {
      Make("a", std::string(100'000, 'x'));
      if (*before) Make("v\\a", before);
      host.Answer(kSkip);
      const auto save = [&] { ASSERT_TRUE(Run("printf now > v/saved && mv v/saved v/a")); };
      EXPECT_EQ(BringMeddled(Begin(kind, overwrite::kAll), "a", "v\\a", save), kSkipped);
      EXPECT_EQ(Contents("v\\a"), "now");
      fs::remove(HostAt("v\\a"));
    }
    // "All older" decides by the new date, without a question.
    Make("v\\a", "old");
    ASSERT_TRUE(Run("touch -d 2001-01-01 v/a"));
    EXPECT_EQ(BringMeddled(Begin(kind, overwrite::kOlder), "a", "v\\a", [&] { Make("v\\a", "now"); }),
              kSkipped);
    EXPECT_EQ(Contents("v\\a"), "now");
    fs::remove(HostAt("v\\a"));
  }
}

TEST_F(Attack, AProtectedFileThatIsExchangedIsAskedAboutAgain) {
  Make("a", "old");
  Protect("a");
  host.meanwhile = [&] { ASSERT_TRUE(Run("echo other > b && chmod 444 b && mv -f b a")); };
  host.Answer(OneAllSkip::kThisOne).Answer(OneAllSkip::kSkip);
  EXPECT_EQ(DeleteOneFile(Begin(), At("a"), false), kSkipped);
  EXPECT_EQ(Contents("a"), "other\n");
}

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

TEST_F(Attack, AFolderThatIsRescuedDuringAQuestionKeepsItsFiles) {
  for (const char* name : {"tree\\sub\\a", "tree\\sub\\b"}) Make(name);
  MakeFolder("tree\\sub\\empty");
  Protect("tree\\sub\\a");
  host.meanwhile = [&] { fs::rename(HostAt("tree\\sub"), HostAt("rescued")); };
  host.AnswerAlways(kFirstAnswer);
  (void)Delete("tree");
  EXPECT_EQ(List("rescued"), "a b empty");
}

TEST_F(Attack, AMoveTellsThatItsFolderWasMovedAwayDuringTheQuestion) {
  Make("from\\a", "new");
  Make("to\\a", "old");
  host.meanwhile = [&] { fs::rename(HostAt("from"), HostAt("rescued")); };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("from\\a", "to\\a"), kSkipped);
  EXPECT_EQ(Contents("rescued\\a") + Contents("to\\a"), "newold");
  EXPECT_EQ(host.AnswersLeft(), 0);  // he was told
}

TEST_F(Attack, ATargetFolderThatIsGoneIsNotCalledWriteProtected) {
  Make("a", "new");
  Make("to\\a", "old");
  host.meanwhile = [&] { fs::rename(HostAt("to"), HostAt("away")); };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkip);
  Begin();
  EXPECT_EQ(Bring("a", "to\\a"), kSkipped);
  EXPECT_TRUE(WasTold("drive or folder is gone"));
  EXPECT_EQ(Contents("away\\a"), "old");
}

TEST_F(Attack, LaterEntriesOfAJobAreNotTakenFromAForeignFolder) {
  for (const char* name : {"top\\a", "top\\sub\\b", "foreign\\b"}) Make(name);
  Protect("top\\a");
  host.meanwhile = [&] { SwapForLink("top\\sub", "foreign"); };
  host.AnswerAlways(kFirstAnswer);
  Work<tDeleteThread>(DeleteJob{.entries = {{.Name = "a"}, {.Name = "sub\\b"}}, .folder = At("top")}, host);
  EXPECT_EQ(List("foreign"), "b");
}

TEST_F(Attack, MovingEntersNoFolderThatWasSwappedForALink) {
  NEEDS(OtherVolume("v"));
  host.AnswerAlways(kFirstAnswer);
  for (const std::string to : {"to", "v\\to"}) {
    for (const std::string swapped : {"", "\\sub"}) {
      for (const std::string& top : {std::string("from"), std::string("foreign"), to})
        for (const char* name : {"\\a", "\\b", "\\sub\\c"}) Make(top + name, top);
      host.meanwhile = [&] { SwapForLink("from" + swapped, "foreign" + swapped); };
      Begin(kMove);
      (void)Bring("from", to);
      EXPECT_EQ(List("foreign"), "a b sub sub/c") << to << swapped;
      EXPECT_NE(Contents(to + "\\sub\\c"), "foreign");
      ASSERT_TRUE(Run("rm -rf from aside foreign to v/to"));
    }
  }
}

TEST_F(Attack, AForeignFolderGetsNoRightsOfAMovedOne) {
  NEEDS(OtherVolume("v"));
  Make("from\\a");
  Protect("from\\a");
  ASSERT_TRUE(Run("chmod 777 from && mkdir -m 700 v/foreign"));
  host.meanwhile = [&] { ASSERT_TRUE(Run("mv v/to v/aside && ln -s foreign v/to")); };
  host.AnswerAlways(kFirstAnswer);
  Begin(kMove);
  (void)Bring("from", "v\\to");
  EXPECT_EQ(Status("v\\foreign").st_mode & 0777, 0700u);
}

TEST_F(Attack, ALoopThatExchangesFolderAndLinkNeverWins) {
  host.AnswerAlways(kFirstAnswer);
  const std::function<void()> deeds[] = {
      [&] { (void)Delete("tree"); },
      [&] { WipeFolder(At("tree")); },
      [&] {
        NotChanged gone;
        ChangeAttributesTree(At("tree"), {.readOnly = AttributeChoices::Set}, false, {}, gone);
      },
  };
  constexpr int kFiles = 20;
  for (int i = 0; i < kFiles; ++i) Make("foreign\\" + std::to_string(i));
  for (const auto& deed : deeds) {
    for (int round = 0; round < 30; ++round) {
      for (int i = 0; i < kFiles; ++i) Make("tree\\sub\\" + std::to_string(i));
      const std::string folder = HostAt("tree\\sub"), link = HostAt("link");
      fs::create_symlink(HostAt("foreign"), link);
      std::atomic<bool> running = false;
      std::jthread attacker([&](const std::stop_token& stop) {
        for (; !stop.stop_requested(); running = true)
          renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
      });
      while (!running) std::this_thread::yield();
      deed();
      attacker = {};
      for (int i = 0; i < kFiles; ++i) ASSERT_TRUE(Status("foreign\\" + std::to_string(i)).st_mode & 0200);
      fs::remove_all(HostAt("tree"));
      fs::remove_all(link);
    }
  }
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

TEST_F(Attack, WideAndDeepTreesAreCopiedAndMovedWithFewOpenFiles) {
  NEEDS(OtherVolume("v"));
  std::string deep = "tree";
  for (int i = 0; i < 100; ++i) {
    Make("tree\\" + std::to_string(i) + "\\a");
    Make((deep += "\\d") + "\\a");
  }
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  const rlimit few{64, before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &few);
  for (const OperationKind kind : kBoth)
    Work<tCopyMoveThread>(CopyJob{.kind = kind,
                                  .entries = {{.Name = "tree"}},
                                  .sourceFolder = At(),
                                  .targets = {At(kind == kMove ? "v\\moved" : "copy")}},
                          host);
  setrlimit(RLIMIT_NOFILE, &before);
  EXPECT_TRUE(Run("diff -r copy v/moved && ! test -e tree"));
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

TEST_F(Attack, AFolderIsNotBroughtIntoASubfolderOfItsOwnThatTakesNoMark) {
  Make("real\\d\\d\\x", "outer");
  Make("real\\d\\d\\d\\x", "inner");
  Make("real\\d\\d\\d\\d");  // ends what would else go on for ever
  NEEDS(Mount("view", "bindfs real") && Run("chown -R 65534 real/d/d/d && chmod 755 . .."));
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    ASSERT_EQ(seteuid(65534), 0);
    Begin(kind, overwrite::kAll);
    const CopyResult result = Bring("view\\d", "real\\d\\d");
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(result, kStopped);
    EXPECT_EQ(Contents("real\\d\\d\\d\\x"), "inner");
  }
  EXPECT_FALSE(WasTold("not created"));
}

TEST_F(Attack, NorIntoOneThatCannotBeListed) {
  MakeFolder("real\\d\\box\\in");
  NEEDS(Mount("view", "bindfs real") && Run("chown -R 65534 real && chmod 300 real/d/box && chmod 755 . .."));
  ASSERT_EQ(seteuid(65534), 0);
  const Nesting nesting = NestingByMirror(At("view\\d"), At("real\\d\\box\\in\\d"), {});
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(nesting, Nesting::Inside);
}

TEST_F(Attack, AMergeDoesNotComeBackIntoItsSource) {
  Make("real\\d\\d\\d\\x", "inner");
  Make("real\\d\\d\\x", "outer");
  Make("from\\a\\x", "a");
  Make("from\\b\\x", "b");
  NEEDS(Mount("view", "bindfs real") && Mount("to\\a", "mount --bind from/b"));
  host.AnswerAlways(kOk);
  Begin(OperationKind::Copy, overwrite::kAll);
  EXPECT_EQ(Bring("view\\d\\d", "real\\d"), kStopped);
  EXPECT_EQ(Bring("from", "to"), kStopped);
  EXPECT_EQ(Contents("real\\d\\d\\x") + Contents("from\\b\\x"), "outerb");
}

TEST_F(Attack, AMoveIsNotDoneWhereNobodyCanTellWhetherTheyAreOne) {
  NEEDS(OtherVolume("real", "1m,nr_inodes=8"));
  Make("real\\from\\a", "one");
  Make("real\\to\\a", "two");
  NEEDS(Mount("view", "bindfs real"));
  ASSERT_FALSE(Run("touch -r real/from/a real/to/a; cd real; touch 1 2 3 4 5 6"));  // no mark fits any more
  host.AnswerAlways(buttons::SkipRetryAbort::kSkip);
  for (const char* target : {"real\\to\\a", "real\\from\\a"}) {
    Begin(kMove, overwrite::kAll);
    EXPECT_EQ(Bring("view\\from\\a", target), kSkipped);
  }
  EXPECT_EQ(host.Questions().size(), 2u);
  EXPECT_EQ(Contents("real\\from\\a") + Contents("real\\to\\a"), "onetwo");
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

TEST_F(Attack, ANewFileDoesNotReplaceOneThatAnotherProgramMakesInTheSameInstant) {
  MakeFolder("real");
  NEEDS(Mount("view", "bindfs real"));
  for (int round = 0; round < 300; ++round) {
    const std::string name = std::to_string(round), theirs = HostAt("real\\" + name);
    NewFile file;
    ASSERT_TRUE(file.Create(At("view"), 0600) == 0 && file.Finish(0) == 0);
    int fd = -1;
    std::thread other([&] {
      usleep(round * 2);
      fd = open(theirs.c_str(), O_CREAT | O_EXCL | O_WRONLY, 0600);
    });
    const IoError error = file.GiveName(At("view\\" + name));
    other.join();
    if (fd >= 0) close(fd);
    ASSERT_EQ(error, fd >= 0 ? io::kFileExists : 0) << round;
  }
}

TEST_F(Attack, AppendingToAFullDiskLeavesTheOldFile) {
  NEEDS(ExFat("x") && OtherVolume("v", "1m") && Mount("view", "bindfs v"));
  Make("a", std::string(20 << 20, 'x'));
  for (const char* log : {"x\\log", "v\\log", "view\\log"}) {
    Make(log, "old");
    host.Answer(kAppend).Answer(kYes).Answer(kOk);
    Begin(kMove);
    EXPECT_EQ(Bring("a", log), kStopped);
    EXPECT_EQ(Contents(log).substr(0, 9), "old") << log;
  }
}

TEST_F(Attack, ALinkInPlaceOfAHiddenCopyPassesNoRightsOn) {
  MakeFolder("real");
  NEEDS(Mount("view", "bindfs real"));
  Make("a", std::string(100'000, 'x'));
  Make("foreign");
  ASSERT_TRUE(Run("chmod 777 a && touch -d 2001-01-01 a && chmod 600 foreign"));
  const struct stat before = Status("foreign");
  host.AnswerAlways(kFirstAnswer);
  BringMeddled(Begin(kMove), "a", "view\\a", [&] {
    ASSERT_TRUE(
        Run("cd view && name=$(echo .zv*) && mv $name aside && ln -s " + HostAt("foreign") + " $name"));
  });
  EXPECT_EQ(Status("foreign").st_mode, before.st_mode);
  EXPECT_EQ(Status("foreign").st_mtime, before.st_mtime);
}

TEST_F(Attack, AppendingSparesWhatOthersAppendMeanwhile) {
  Make("a", std::string(100'000, 'x'));
  for (const bool cancel : {false, true}) {
    Make("log", "old");
    host.Answer(kAppend).Answer(kYes).Answer(kOk);
    const CopyResult result = BringMeddled(Begin(), "a", "log", [&] {
      ASSERT_TRUE(Run("printf precious >> log"));
      if (cancel) operation->progress->Cancel();
    });
    EXPECT_EQ(result, kStopped);
    EXPECT_TRUE(Contents("log").ends_with("precious"));
  }
}

TEST_F(Attack, NorIsAnythingWrittenOverThatComesBetweenTheLookAtTheEndAndTheWriting) {
  Settings settings = *CurrentSettings();
  settings.appendWarning = false;
  SetSettingsForTests(settings);
  Make("a", std::string(2'000'000, 'x'));
  host.AnswerAlways(kAppend);
  for (int i = 0; i < 20; ++i) {
    Make("log", "old");
    std::ofstream log(HostAt("log"), std::ios::app);
    std::jthread other;
    host.meanwhile = [&] {
      other = std::jthread([&] {
        usleep(i * 100);
        log << "precious" << std::flush;
      });
    };
    Begin();
    (void)Bring("a", "log");
    other.join();
    ASSERT_NE(Contents("log").find("precious"), std::string::npos) << i;
  }
}

TEST_F(Attack, AFullDiskTakesNothingThatOthersAppendMeanwhile) {
  NEEDS(OtherVolume("v", "64k"));
  Settings settings = *CurrentSettings();
  settings.appendWarning = false;
  SetSettingsForTests(settings);
  Make("a", std::string(200'000, 'x'));
  host.AnswerAlways(kAppend);
  for (int i = 0; i < 400; ++i) {
    Make("v\\log", "old");
    std::ofstream log(HostAt("v\\log"), std::ios::app);
    std::jthread other;
    bool kept = false;
    host.meanwhile = [&] {
      other = std::jthread([&] {
        usleep(i);
        kept = !(log << "precious" << std::flush).fail();
      });
    };
    Begin();
    (void)Bring("a", "v\\log");
    other.join();
    if (kept) ASSERT_NE(Contents("v\\log").find("precious"), std::string::npos) << i;
  }
}

TEST_F(Attack, ACommentThatCannotTravelStays) {
  LetCommentsTravel();
  Make("from\\files.bbs", "a precious\r\nb too\r\n");
  Make("descript.ion", "b stale\r\n");
  Begin(kMove);
  for (const std::string name : {"a", "b"}) {
    Make("from\\" + name);
    EXPECT_EQ(Bring("from\\" + name, name), kDone);
  }
  operation->Finish();
  EXPECT_EQ(Contents("from\\files.bbs"), "a precious\r\nb too\r\n");
}

TEST_F(Attack, CommentsDoNotReplaceThoseOfTheOtherKindThatMoveWithThem) {
  LetCommentsTravel();
  NEEDS(OtherVolume("v"));
  Make("v\\old\\files.bbs", "z overwritten\r\n");
  for (const std::string to : {"v\\new", "v\\old"}) {
    Make("from\\a");
    Make("from\\descript.ion", "a one\r\n");
    Make("from\\files.bbs", "a two\r\n");
    Begin(kMove, overwrite::kAll);
    EXPECT_EQ(Bring("from", to), kDone);
    operation->Finish();
    EXPECT_EQ(Contents(to + "\\descript.ion") + Contents(to + "\\files.bbs"), "a one\r\na two\r\n");
  }
}

// The lines of a queue are one operation.
TEST_F(Attack, ACommentStaysUnderANameThatIsTakenAgain) {
  LetCommentsTravel();
  for (const char* name : {"d\\a", "d\\b", "d\\c"}) Make(name);
  Make("d\\descript.ion", "a first\r\nb second\r\nc third\r\n");
  Begin(kMove);
  for (const auto& [from, to] : {std::pair("d\\a", "d\\z"), {"d\\b", "d\\a"}, {"d\\c", "c"}, {"c", "d\\c"}})
    EXPECT_EQ(Bring(from, to), kDone);
  operation->Finish();
  const FileComments now(At("d"));
  EXPECT_EQ(now.Get("z") + "," + now.Get("a") + "," + now.Get("b") + "," + now.Get("c"),
            "first,second,,third");
}

TEST_F(Attack, AlsoWhenTheFolderHasTwoPaths) {
  LetCommentsTravel();
  for (const char* name : {"d\\a", "d\\b"}) Make(name);
  Make("d\\descript.ion", "b precious\r\n");
  fs::create_symlink("d", HostAt("alias"));
  Begin(kMove);
  EXPECT_EQ(Bring("alias\\a", "d\\z"), kDone);
  EXPECT_EQ(Bring("alias\\b", "d\\a"), kDone);
  operation->Finish();
  EXPECT_EQ(Contents("d\\descript.ion"), "a precious\r\n");
}

TEST_F(Attack, TwoWritersOfCommentsTakeTurnsUnderTwoPaths) {
  MakeFolder("d");
  fs::create_symlink("d", HostAt("alias"));
  const auto write = [&](const std::string& folder) {
    for (int i = 0; i < 30; ++i) {
      FileComments comments(At(folder));
      comments.Set(folder + std::to_string(i), "text");
      EXPECT_EQ(comments.Save(), 0);
    }
  };
  std::thread other(write, "alias");
  write("d");
  other.join();
  EXPECT_EQ(FileComments(At("d")).Names().size(), 60u);
}

// The test can freeze this mount.
constexpr char kDaemonWithPid[] =
    "{ bindfs -f -o entry_timeout=60,attr_timeout=60 real share & echo $! > pid; }; "
    "while kill -0 $! && ! mountpoint share; do sleep 0.01; done; mountpoint";

// The next one in its place would get the same numbers.
TEST_F(Attack, AStickIsInUseWhileTheUserIsAskedAboutIt) {
  NEEDS(OtherVolume("v"));
  Make("v\\a");
  std::optional<SeenFolders> seen(std::in_place);
  seen->NoteAround(At("v"), {{.Name = "a"}});
  EXPECT_NE(umount(HostAt("v").c_str()), 0);
  seen.reset();
  EXPECT_EQ(umount(HostAt("v").c_str()), 0);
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

TEST_F(Attack, AWriterOfCommentsThatHangsHoldsUpNoOtherFolder) {
  MakeFolder("real");
  NEEDS(Mount("share", kDaemonWithPid));
  FileComments hanging(At("share")), other(At());
  hanging.Set("a", "text");
  other.Set("a", "text");
  const pid_t server = std::stoi(Contents("pid"));
  kill(server, SIGSTOP);
  std::jthread writer([&] { EXPECT_EQ(hanging.Save(), 0); });
  usleep(200'000);
  EXPECT_EQ(other.Save(), 0);
  kill(server, SIGCONT);
}

TEST_F(Attack, ATargetDriveThatDiesIsNeitherCalledReplacedNorProtected) {
  Make("from\\a", "new");
  Make("real\\from\\a", "old");
  Make("from\\b");
  NEEDS(Mount("view", "bindfs -o entry_timeout=60,attr_timeout=60 real") &&
        Mount("connections", "mount -t fusectl none"));
  const std::string abort = "connections/" + std::to_string(Status("view").st_dev) + "/abort";
  host.meanwhile = [&] { EXPECT_TRUE(Run("echo 1 > " + abort)); };
  host.Answer(kOverwrite).AnswerAlways(kCancel);
  Begin();
  EXPECT_EQ(Bring("from", "view\\from"), kStopped);
  EXPECT_TRUE(WasTold("gone, or reports an error"));
}

TEST_F(Attack, ACopyHoldsMoreThanItsSourceSays) {
  Make("real\\a", "text");
  NEEDS(Sshfs("view", "real", "-o direct_io"));
  ASSERT_EQ(Status("view\\a").st_size, 4);
  ASSERT_TRUE(Run("printf ' and more' >> real/a"));
  Begin();
  EXPECT_EQ(Bring("view\\a", "a"), kDone);
  EXPECT_EQ(Contents("a"), "text and more");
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

TEST_F(Attack, TwoOperationsThatUseOneNameLoseNoComment) {
  LetCommentsTravel();
  using Moves = std::vector<std::pair<std::string, std::string>>;
  const struct {
    Moves first, second;
  } cases[] = {
      {{{"x\\a", "y\\a"}}, {{"y\\a", "y\\z"}, {"w\\a", "y\\a"}}},
      {{{"x\\a", "y\\a"}}, {{"y\\a", "x\\a"}}},
      {{{"x\\b", "y\\b"}}, {{"w\\b", "x\\b"}}},
  };
  for (const auto& each : cases) {
    for (const bool firstEndsFirst : {true, false}) {
      for (const char* name : {"x\\a", "x\\b", "w\\a", "w\\b"}) Make(name);
      Make("x\\descript.ion", "a one\r\nb same\r\n");
      Make("w\\descript.ion", "a two\r\nb same\r\n");
      MakeFolder("y");
      std::unique_ptr<Operation> both[2];
      for (const bool first : {true, false}) {
        Begin(kMove);
        for (const auto& [from, to] : first ? each.first : each.second) EXPECT_EQ(Bring(from, to), kDone);
        both[first] = std::move(operation);
      }
      both[firstEndsFirst]->Finish();
      both[!firstEndsFirst]->Finish();
      std::multiset<std::string> texts;
      for (const char* folder : {"w", "x", "y"})
        for (const FileComments now(At(folder)); const std::string& name : now.Names())
          texts.insert(now.Get(name));
      EXPECT_TRUE(texts.contains("one") && texts.contains("two") && texts.count("same") == 2)
          << &each - cases;
      ASSERT_TRUE(Run("rm -r w x y"));
    }
  }
}

TEST_F(Attack, TargetsGetFreeNamesWithTheirCommentsUnderTwoPaths) {
  LetCommentsTravel();
  for (const std::string folder : {"to", "x", "y"}) {
    Make(folder + "\\a");
    Make(folder + "\\descript.ion", "a of " + folder + "\r\n");
  }
  fs::create_symlink("to", HostAt("alias"));
  Begin(kMove, overwrite::kRenameTarget);
  EXPECT_EQ(Bring("x\\a", "to\\a"), kDone);
  EXPECT_EQ(Bring("y\\a", "alias\\a"), kDone);
  EXPECT_EQ(Bring("to\\a", "alias\\b"), kDone);
  operation->Finish();
  const FileComments now(At("to"));
  EXPECT_EQ(now.Get("a(2)") + "," + now.Get("a(3)") + "," + now.Get("a") + now.Get("b"), "of to,of x,of y");
}

TEST_F(Attack, ATargetThatGetsAFreeNameKeepsItsComment) {
  LetCommentsTravel();
  for (const char* name : {"from\\a", "from\\b", "to\\a", "to\\b"}) Make(name);
  Make("from\\descript.ion", "a new\r\n");
  Make("to\\descript.ion", "a first\r\nb second\r\n");
  Begin(OperationKind::Copy, overwrite::kRenameTarget);
  EXPECT_EQ(Bring("from", "to"), kDone);
  operation->Finish();
  const FileComments now(At("to"));
  EXPECT_EQ(now.Get("a") + "," + now.Get("a(2)") + "," + now.Get("b") + "," + now.Get("b(2)"),
            "new,first,,second");
}

TEST_F(Attack, AFileThatTakesTheNameOfADeletedOneKeepsItsComment) {
  LetCommentsTravel();
  for (const char* name : {"a", "b"}) Make(name);
  Make("descript.ion", "a old\r\nb old\r\n");
  Protect("b");
  host.meanwhile = [&] {
    Make("a");
    Make("descript.ion", "a new\r\nb edited\r\n");
  };
  host.Answer(OneAllSkip::kThisOne);
  Begin();
  for (const char* name : {"a", "b"}) EXPECT_EQ(DeleteOneFile(*operation, At(name), false), kDone);
  operation->Finish();
  EXPECT_EQ(Contents("descript.ion"), "a new\r\n");
}

TEST_F(Attack, ACommentThatIsWrittenDuringAQuestionIsNotLost) {
  LetCommentsTravel();
  for (const char* name : {"from\\a", "from\\b", "to\\a"}) Make(name);
  Make("from\\descript.ion", "a old\r\n");
  host.meanwhile = [&] { Make("from\\descript.ion", "a edited\r\nb added\r\n"); };
  host.Answer(kOverwrite).AnswerAlways(kOk);
  Begin(kMove);
  Bring("from", "to");
  operation->Finish();
  const std::string all = Contents("from\\descript.ion") + Contents("to\\descript.ion");
  EXPECT_TRUE(all.find("a edited") != all.npos && all.find("b added") != all.npos) << all;
}

TEST_F(Attack, OverwriteAllSparesALinkThatTheMoveBroughtByAnotherPath) {
  MakeFolder("to");
  ASSERT_TRUE(Run("ln -s to alias && ln -s first a && ln -s second b"));
  host.Answer(kSkip);
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("a", "alias\\x"), kDone);
  EXPECT_EQ(Bring("b", "to\\x"), kSkipped);
  EXPECT_EQ(fs::read_symlink(HostAt("to\\x")), "first");
}

TEST_F(Attack, AFolderDoesNotFollowALinkThatTheOperationBrought) {
  Make("foreign\\a", "precious");
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    Make("x.2\\a", "new");
    ASSERT_TRUE(Run("rm -f x.bak && ln -sfn foreign x.1"));
    Begin(kind, overwrite::kAll);
    EXPECT_EQ(Bring("x.1", "x.bak"), kDone);
    EXPECT_EQ(Bring("x.2", "x.bak"), kStopped);
    EXPECT_EQ(Contents("foreign\\a"), "precious");
  }
}

TEST_F(Attack, NorOneToAFolderThatAnotherUserHasMade) {
  constexpr uid_t kEve = 1234;
  NEEDS(geteuid() == 0);
  MakeFolder("precious");
  MakeFolder("eve");
  fs::create_symlink("../precious", HostAt("eve\\docs"));
  ASSERT_EQ(lchown(HostAt("eve\\docs").c_str(), kEve, kEve), 0);
  host.AnswerAlways(SkipCancel::kSkip);
  EntryTarget ofArchive;
  for (OperationKind kind : kBoth) {
    Make("docs\\x");
    Begin(kind);
    EXPECT_EQ(Bring("docs", "eve\\docs"), kSkipped);
    EXPECT_EQ(EntryTargets().Make(At("eve"), "docs\\x", EntryTargets::kFile, ofArchive), io::kDenied);
    EXPECT_EQ(List("precious"), "");
    EXPECT_EQ(List("docs"), "x");
  }
  EXPECT_TRUE(WasTold("another user"));
  const PanelEntries one{.folder = At(), .entries = {{.Name = "docs"}}, .rows = {}};
  EXPECT_EQ(FindDestination(At("eve\\docs"), one).mask, "docs") << "proposed for a file";
  EXPECT_EQ(ChangeEntryAttributes(At("eve\\docs"), {.readOnly = AttributeChoices::Set}), io::kDenied);

  // His own one may have come with an earlier copy of this folder.
  ASSERT_EQ(lchown(HostAt("eve\\docs").c_str(), 0, 0), 0);
  Begin();
  host.Answer(kNo).Answer(kYes).Answer(kYes);
  EXPECT_EQ(Bring("docs", "eve\\docs"), kSkipped);
  EXPECT_EQ(List("precious"), "");
  EXPECT_EQ(Bring("docs", "eve\\docs"), kDone);
  EXPECT_EQ(EntryTargets(&host).Make(At("eve"), "docs\\x", EntryTargets::kFile, ofArchive), 0);
  EXPECT_EQ(List("precious"), "x");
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

TEST_F(Attack, OverwriteAllSparesWhatTheMoveBroughtInAnotherCase) {
  NEEDS(ExFat("v"));
  Make("from\\README", "first");
  Make("from\\readme", "second");
  host.Answer(kSkip);
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  EXPECT_EQ(Contents("v\\to\\README") + Contents("from\\readme"), "firstsecond");
  EXPECT_EQ(List("from"), "readme");
}

// Each helper takes one of the two runs of names.
TEST_F(Attack, FilesCopiedAheadDoNotReplaceEachOtherInAnotherCase) {
  NEEDS(ExFat("x"));
  constexpr int kFirst = 100, kEnd = kFirst + 128;
  for (int i = kFirst; i < kEnd; ++i)
    for (const char* letter : {"A", "a"}) Make(std::string("from\\") + letter + std::to_string(i), letter);
  host.AnswerAlways(kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "x\\to"), kSkipped);
  EXPECT_EQ(std::ssize(host.Questions()), kEnd - kFirst);
  EXPECT_EQ(std::distance(fs::directory_iterator(HostAt("from")), {}), kEnd - kFirst);
}

TEST_F(Attack, AChangeOfCaseRenamesOnAVolumeThatIgnoresIt) {
  NEEDS(ExFat("v"));
  Make("v\\Photos\\a", "a");
  Make("v\\File", "f");
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("v\\Photos", "v\\photos"), kDone);
  EXPECT_EQ(Bring("v\\File", "v\\file"), kDone);
  EXPECT_EQ(Bring("v\\photos\\a", "v\\PHOTOS\\a"), kDone);
  ASSERT_EQ(List("v"), "file photos photos/a");
  host.AnswerAlways(kOk);
  for (OperationKind kind : kBoth) {
    Begin(kind);
    EXPECT_EQ(Bring("v\\photos", "v\\PHOTOS\\inner"), kStopped);
  }
  EXPECT_EQ(List("v"), "file photos photos/a");
}

// A copy that runs beside it leaves out what has a hidden name in use.
TEST_F(Attack, AChangeOfCaseGoesByAHiddenNameThatOthersKnow) {
  NEEDS(ExFat("v"));
  Make("v\\a", "x");
  const int events = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(events, HostAt("v").c_str(), IN_MOVED_TO), 0);
  ASSERT_EQ(Rename(At("v\\a"), At("v\\A")), 0);
  alignas(inotify_event) char buffer[4096];
  const ssize_t length = read(events, buffer, sizeof buffer);
  close(events);
  std::vector<std::string> names;
  for (ssize_t at = 0; at < length;) {
    const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
    names.emplace_back(event->name);
    at += static_cast<ssize_t>(sizeof *event + event->len);
  }
  ASSERT_EQ(names.size(), 2u);
  EXPECT_TRUE(IsHiddenNameInUse(names[0])) << names[0];
  EXPECT_EQ(names[1], "A");
  EXPECT_EQ(List("v"), "A");
}

TEST_F(Attack, ANameThatTheVolumeCannotHoldIsCalledInvalid) {
  NEEDS(ExFat("v"));
  const std::string name = NameFromHost("12:30");
  Make(name, "a");
  host.Answer(buttons::SkipRetrySkipAll::kRename).Answer(kOk, "12.30");
  Begin(OperationKind::Copy);
  EXPECT_EQ(Bring(name, "v\\" + name), kDone);
  ASSERT_EQ(host.Questions().size(), 2u);
  EXPECT_TRUE(host.Questions()[0].text.ends_with("is invalid!")) << host.Questions()[0].text;
  EXPECT_EQ(host.Questions()[1].buttons, "12_30");
  EXPECT_EQ(List("v"), "12.30");

  EntryTarget ofArchive;
  EXPECT_EQ(EntryTargets().Make(At("v"), name + "\\b", EntryTargets::kFile, ofArchive), 0);
  EXPECT_EQ(ofArchive.path, At("v\\12_30\\b"));
  EXPECT_EQ(File().Open(At("v\\" + name), Access::Write, How::CreateNew), io::kBadName) << "as of a download";
}

TEST_F(Attack, AFolderWithSuchANameHoldsUpNoOther) {
  NEEDS(ExFat("v"));
  Make("from\\" + NameFromHost("12:30") + "\\a");
  Make("from\\z\\b");
  host.Answer(buttons::SkipRetryAbort::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  EXPECT_EQ(List("v"), "to to/z to/z/b");
  EXPECT_EQ(List("from"), "12:30 12:30/a");
  host.Answer(buttons::SkipRetrySkipAll::kRename).Answer(kOk, "12.30");
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kDone);
  EXPECT_EQ(List("v"), "to to/12.30 to/12.30/a to/z to/z/b");
  EXPECT_FALSE(fs::exists(HostAt("from")));
}

TEST_F(Attack, OneAnswerSkipsAllThatTheTargetCannotTake) {
  NEEDS(ExFat("v") && OtherVolume("locked"));
  MakeFolder("locked\\from");
  ASSERT_TRUE(Run("mount -o remount,ro locked"));
  for (OperationKind kind : kBoth) {
    for (const char* name : {"1:00", "2:00", "3:00"}) Make("from\\" + NameFromHost(name));
    for (const char* target : {"v\\from", "locked\\from"}) {
      host.Answer(SkipRetrySkipAll::kSkipAll);
      Begin(kind);
      EXPECT_EQ(Bring("from", target), kSkipped) << target;
      EXPECT_EQ(List("from"), "1:00 2:00 3:00");
      EXPECT_EQ(host.AnswersLeft(), 0);
    }
  }
}

TEST_F(Attack, AVolumeWithoutLinksTakesTheFilesBehindThem) {
  NEEDS(ExFat("v"));
  Make("from\\a", "a");
  fs::create_symlink("a", HostAt("from\\b"));
  for (const char* name : {"from\\c", "from\\d"}) fs::create_symlink("/usr", HostAt(name));
  host.Answer(buttons::SkipRetrySkipAll::kSkipAll);
  Begin(OperationKind::Copy);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  EXPECT_EQ(List("v"), "to to/a to/b");
  EXPECT_EQ(Contents("v\\to\\b"), "a");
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

TEST_F(Attack, OverwriteAllSparesWhatCameInARenamedFolder) {
  for (const std::string top : {"x.1", "x.2"}) {
    Make(top + "\\sub\\f", top);
    fs::create_symlink(top, HostAt(top + "\\link"));
  }
  Begin(kMove, overwrite::kAll);
  EXPECT_EQ(Bring("x.1", "x.bak"), kDone);
  host.Answer(kSkip).Answer(kSkip);
  EXPECT_EQ(Bring("x.2", "x.bak"), kSkipped);
  EXPECT_EQ(Contents("x.bak\\sub\\f") + Contents("x.2\\sub\\f"), "x.1x.2");
  EXPECT_EQ(fs::read_symlink(HostAt("x.bak\\link")), "x.1");
}

TEST_F(Attack, CommentsThatDidNotTravelAreNotLost) {
  LetCommentsTravel();
  const std::string wide(
      "\xFF\xFE"
      "a\0 \0w\0\r\0\n\0",
      12),
      none = "<missing>";
  const struct {
    std::string source, target, sourceAfter, targetAfter;
  } cases[] = {
      {wide, none, none, wide},
      {wide, "z z\r\n", wide, "z z\r\n"},
      {"a about a\r\n", wide, "a about a\r\n", wide},
      {"a about a\r\ngone about it\r\n", "z z\r\n", none, "z z\r\na about a\r\ngone about it\r\n"},
      {"  a note\r\n", none, none, "  a note\r\n"},
      {"a about a\r\n  a note\r\n", none, "  a note\r\n", "a about a\r\n"},
  };
  host.AnswerAlways(kOk);
  for (const auto& each : cases) {
    Make("from\\a");
    Make("from\\descript.ion", each.source);
    MakeFolder("to");
    if (each.target != none) Make("to\\descript.ion", each.target);
    Begin(kMove);
    (void)Bring("from", "to");
    operation->Finish();
    EXPECT_EQ(Contents("from\\descript.ion"), each.sourceAfter);
    EXPECT_EQ(Contents("to\\descript.ion"), each.targetAfter);
    ASSERT_TRUE(Run("rm -rf from to"));
  }
}

// A fixed disk that takes everything, and fails when it writes it.
TEST_F(Attack, AThinDiskLosesNoMovedFile) {
  NEEDS(OtherVolume("disk", "4m"));
  host.AnswerAlways(kOk);
  for (int files : {1, 120}) {
    const std::string thin = "thin" + std::to_string(files), text(6'000'000 / files, 'x');
    NEEDS(Mount(thin,
                "rm -f disk/image && truncate -s 32M disk/image && "
                "mkfs.ext4 -q -O ^has_journal disk/image && mount -o loop disk/image"));
    for (int i = 0; i < files; ++i) Make("from\\" + std::to_string(i), text);
    Begin(kMove);
    EXPECT_EQ(Bring("from", thin + "\\to"), kStopped);
    operation.reset();
    // What is read afterwards comes from the medium.
    ASSERT_TRUE(Run("umount " + thin));
    (void)Run("mount -o loop,ro disk/image " + thin);
    for (int i = 0; i < files; ++i) {
      const std::string name = std::to_string(i);
      ASSERT_TRUE(Contents("from\\" + name) == text || Contents(thin + "\\to\\" + name) == text) << name;
    }
    (void)Run("umount " + thin);
  }
}

TEST_F(Attack, TheQuestionSaysWhenTheOldFileGoesFirst) {
  NEEDS(OtherVolume("v", "3m"));
  Make("a", std::string(2 << 20, 'n'));
  Make("v\\a", std::string(2 << 20, 'o'));
  host.Answer(buttons::YesNoSkip::kSkip);
  Begin(OperationKind::Copy, overwrite::kAll).checkFreeSpace = true;
  EXPECT_EQ(Bring("a", "v\\a"), kSkipped);
  EXPECT_TRUE(WasTold("deleted first"));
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

TEST_F(Attack, AMoveIntoAForbiddenFolderNamesTheTargetAndOneOutOfItTheSource) {
  for (const char* name : {"own\\a", "forbidden\\b"}) Make(name);
  ASSERT_TRUE(Run("chown -R 65534 own && chmod 755 . .. forbidden"));
  host.AnswerAlways(buttons::SkipRetrySkipAll::kSkip);
  ASSERT_EQ(seteuid(65534), 0);
  Begin(kMove);
  const CopyResult into = Bring("own\\a", "forbidden\\a"), outOf = Bring("forbidden\\b", "own\\b");
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(into, kSkipped);
  EXPECT_EQ(outOf, kSkipped);
  EXPECT_TRUE(WasTold("forbidden\\a!") && WasTold("forbidden\\b!"));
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

TEST_F(Attack, AMoveBetweenVolumesKeepsHolesHardLinksOwnersAndLateDates) {
  NEEDS(OtherVolume("v"));
  MakeFolder("from\\sub");
  ASSERT_TRUE(
      Run("cd from && for at in $(seq 0 199); do echo x | dd of=holes bs=64k seek=$at conv=notrunc; done && "
          "cp holes ../holes && echo text > one && ln one two && ln one sub/three && ln -s one link && "
          "chown -h 65534:65534 link && touch -d @10413792000 late"));
  const time_t late = Status("from\\late").st_mtime;
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kDone);
  EXPECT_TRUE(Run("cmp holes v/to/holes"));
  EXPECT_LT(Status("v\\to\\holes").st_blocks * 512, 1 << 20);
  EXPECT_EQ(Status("v\\to\\sub\\three").st_nlink, 3u);
  EXPECT_EQ(Status("v\\to\\link").st_uid, 65534u);
  EXPECT_EQ(Status("v\\to\\late").st_mtime, late);
}

TEST_F(Attack, AnOldTargetThatCannotBeRenamedIsAskedAbout) {
  for (const char* name : {"from\\a", "from\\b", "to\\a", "pinned"}) Make(name, name);
  NEEDS(Run("mount --bind pinned to/a"));
  host.Answer(buttons::SkipRetryAbort::kSkip);
  Begin(OperationKind::Copy, overwrite::kRenameTarget);
  EXPECT_EQ(Bring("from", "to"), kSkipped);
  umount2(HostAt("to\\a").c_str(), MNT_DETACH);
  EXPECT_EQ(List("to"), "a b");
}

TEST_F(Attack, FoldersGetTheirModeBackAfterCancel) {
  for (bool move : {false, true}) {
    for (const char* name : {"from\\sub\\a", "to\\sub\\a"}) Make(name);
    Protect("from\\sub\\a");
    ASSERT_TRUE(Run("chmod 555 from from/sub"));
    host.Answer(OneAllSkip::kCancel);
    Begin(kMove);
    EXPECT_TRUE(Stops(move ? Bring("from", "to") : Delete("from")));
    EXPECT_EQ(Status("from").st_mode & 0777, 0555u);
    EXPECT_EQ(Status("from\\sub").st_mode & 0777, 0555u);
    ASSERT_TRUE(Run("chmod -R u+w from && rm -r from to"));
  }
}

TEST_F(Attack, NothingIsWrittenIntoAFolderThatTookThePlaceOfTheTarget) {
  NEEDS(OtherVolume("v"));
  for (OperationKind kind : kBoth) {
    for (const std::string from : {"from", "v\\from"}) {
      for (bool asTree : {true, false}) {
        for (const std::string& top : {from, std::string("to"), std::string("foreign")})
          for (const char* name : {"\\a", "\\b", "\\sub\\c"}) Make(top + name, top);
        Make(from + "\\sub\\new");
        host.meanwhile = [&] { SwapForLink("to", "foreign"); };
        host.Answer(kOverwriteAll).AnswerAlways(kOk);
        Begin(kind);
        if (asTree)
          (void)Bring(from, "to");
        else
          Work<tCopyMoveThread>(CopyJob{.kind = kind,
                                        .entries = {{.Name = "a"}, {.Name = "b"}, {.Name = "sub"}},
                                        .sourceFolder = At(from),
                                        .targetFolder = At("to")},
                                host);
        EXPECT_EQ(Contents("foreign\\a") + Contents("foreign\\b"), "foreignforeign");
        EXPECT_EQ(List("foreign"), "a b sub sub/c");
        ASSERT_TRUE(Run("rm -rf from v/from to aside foreign"));
      }
    }
  }
}

// A volume that does not keep its numbers.
TEST_F(Attack, NorIntoOneThatTookItsPlaceOnExFat) {
  NEEDS(ExFat("v"));
  for (OperationKind kind : kBoth) {
    for (const char* name : {"from\\a", "from\\b", "v\\to\\a"}) Make(name);
    Make("v\\other\\b", "precious");
    CopyJob job{.kind = kind,
                .entries = {{.Name = "a"}, {.Name = "b"}},
                .sourceFolder = At("from"),
                .targetFolder = At("v\\to")};
    job.seen.NoteIfNew(job.targetFolder);
    host.meanwhile = [&] { ASSERT_TRUE(Run("mv v/to v/aside && mv v/other v/to")); };
    host.Answer(kOverwriteAll).AnswerAlways(kOk);
    Work<tCopyMoveThread>(job, host);
    EXPECT_EQ(Contents("v\\to\\b"), "precious");
    ASSERT_TRUE(Run("rm -r v/to v/aside"));
  }
}

TEST_F(Attack, NorIsALinkFollowedThatTookThePlaceOfAFolderBelowIt) {
  for (OperationKind kind : kBoth) {
    for (const char* name : {"to\\a", "to\\sub\\b", "from\\a", "from\\sub\\b"}) Make(name);
    Make("foreign\\b", "precious");
    host.meanwhile = [&] {
      usleep(20'000);  // a volume's clock ticks slowly
      SwapForLink("to\\sub", "foreign");
    };
    host.Answer(kOverwriteAll).AnswerAlways(kOk);
    Begin(kind);
    EXPECT_EQ(Bring("from", "to"), kStopped);
    EXPECT_EQ(Contents("foreign\\b"), "precious");
    EXPECT_EQ(List("from"), kind == kMove ? "sub sub/b" : "a sub sub/b");
    ASSERT_TRUE(Run("rm -rf from to aside"));
  }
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

TEST_F(Attack, ALoopThatExchangesTheTargetNeverWins) {
  LetCommentsTravel();
  host.AnswerAlways(kFirstAnswer);
  for (const char* name : {"foreign\\old", "to\\old"}) Make(name, name);
  Make("foreign\\descript.ion", "old mine\n");
  const std::string folder = HostAt("to"), link = HostAt("link");
  fs::create_symlink(HostAt("foreign"), link);
  SeenFolders known;
  known.Note(At("to"));
  std::jthread attacker([&](const std::stop_token& stop) {
    while (!stop.stop_requested())
      renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
  });
  constexpr OperationKind kKinds[] = {OperationKind::Copy, kMove, OperationKind::Link};
  for (int round = 0; round < 300; ++round) {
    const std::string number = std::to_string(round);
    for (const char* name : {"from\\old", "from\\new", "from\\sub\\a"}) Make(name);
    Make("from\\descript.ion", "old planted\nnew planted\n");
    Begin(kKinds[round % 3], round % 2 ? overwrite::kAll : overwrite::kRenameTarget).targetFolders = known;
    (void)Bring("from\\old", "to\\old");
    (void)Bring("from\\new", "to\\new" + number);
    (void)Bring("from\\sub", "to\\sub" + number);
    operation->Finish();
  }
  EXPECT_EQ(List("foreign"), "descript.ion old");
  EXPECT_EQ(Contents("foreign\\old") + Contents("foreign\\descript.ion"), "foreign\\oldold mine\n");
}

TEST_F(Attack, WhatAnotherOperationIsWritingIsNotCopied) {
  const std::string crashed = ".zv99999999-1";
  for (const std::string& name : {std::string("a"), HiddenNameWith(7), crashed}) Make("from\\" + name);
  MakeFolder("from\\" + HiddenNameWith(8));
  Begin();
  EXPECT_EQ(Bring("from", "to"), kDone);
  EXPECT_EQ(List("to"), crashed + " a");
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

TEST_F(Attack, CommentsChangeNoForeignFile) {
  LetCommentsTravel();
  const std::string text = "a one\nb two\n  three\n";
  host.AnswerAlways(kFirstAnswer);
  for (const std::string linked : {"from", "to"}) {
    Make("foreign\\descript.ion", text);
    Make("from\\a");
    MakeFolder("to");
    fs::create_symlink(HostAt("foreign\\descript.ion"), HostAt(linked + "\\descript.ion"));
    if (linked == "to") Make("from\\descript.ion", "a planted\n");
    Begin(kMove);
    (void)Bring("from", "to");
    operation->Finish();
    EXPECT_EQ(Contents("foreign\\descript.ion"), text) << linked;
    ASSERT_TRUE(Run("rm -rf from to"));
  }
  Make("foreign\\descript.ion", text);
  for (const char* name : {"top\\a", "top\\b"}) Make(name);
  Make("top\\descript.ion", text);
  Protect("top\\b");
  host.meanwhile = [&] { SwapForLink("top", "foreign"); };
  Work<tDeleteThread>(DeleteJob{.entries = {{.Name = "a"}, {.Name = "b"}}, .folder = At("top")}, host);
  EXPECT_EQ(Contents("foreign\\descript.ion"), text);
}

TEST_F(Attack, LaterEntriesAreNotTakenFromARealFolderOfTheSameName) {
  for (const char* name : {"top\\a", "top\\sub\\b", "other\\b"}) Make(name);
  Protect("top\\a");
  host.meanwhile = [&] { ASSERT_TRUE(Run("mv top/sub aside && mv other top/sub")); };
  host.AnswerAlways(kFirstAnswer);
  Work<tDeleteThread>(DeleteJob{.entries = {{.Name = "a"}, {.Name = "sub\\b"}}, .folder = At("top")}, host);
  EXPECT_EQ(List("top"), "sub sub/b");
}

TEST_F(Attack, NorFromAFolderThatWasSwappedBeforeTheJobBegan) {
  for (const char* name : {"top\\a", "foreign\\a"}) Make(name);
  DeleteJob job{.entries = {{.Name = "a"}}, .folder = At("top")};
  job.seen.NoteAround(job.folder, job.entries);
  SwapForLink("top", "foreign");
  host.AnswerAlways(kFirstAnswer);
  Work<tDeleteThread>(job, host);
  EXPECT_EQ(List("foreign") + List("aside"), "aa");
}

TEST_F(Attack, NorFromOneThatWasSwappedSinceThePanelReadIt) {
  for (const char* name : {"top\\a", "foreign\\a"}) Make(name);
  Entry read;
  ASSERT_EQ(Stat(At("top"), read), 0);
  SwapForLink("top", "foreign");
  DeleteJob job{.entries = {{.Name = "a"}}, .folder = At("top")};
  job.seen.NoteAround(job.folder, job.entries);
  job.seen.NoteAsRead(job.folder + "\\", read);
  host.AnswerAlways(kFirstAnswer);
  Work<tDeleteThread>(job, host);
  EXPECT_EQ(List("foreign") + List("aside"), "aa");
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

TEST_F(Attack, ASourceThatIsRewrittenWithItsSizeAndDateStays) {
  NEEDS(OtherVolume("v"));
  for (const char* name : {"from\\a", "from\\b", "from\\c", "v\\to\\c"}) Make(name, "old");
  host.meanwhile = [&] {
    ASSERT_TRUE(
        Run("sleep 0.02 && touch -r from/a date && printf new > from/a && touch -r date from/a && chmod 600 "
            "from/b"));
  };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  EXPECT_EQ(List("from") + " " + Contents("from\\a"), "a new");
  EXPECT_TRUE(WasTold("its copy is the old one"));
}

TEST_F(Attack, ASourceThatTakesTheTargetsPlaceIsNotAppendedToItselfUntilTheDiskIsFull) {
  NEEDS(OtherVolume("v", "1m"));
  Settings settings = *CurrentSettings();
  settings.appendWarning = false;
  SetSettingsForTests(settings);
  Make("v\\a", "text");
  host.AnswerAlways(kAppend);
  for (int i = 0; i < 400; ++i) {
    Make("v\\b", "old");
    fs::create_hard_link(HostAt("v\\a"), HostAt("v\\twin"));
    std::jthread other;
    host.meanwhile = [&] {
      other = std::jthread([&] {
        usleep(i % 100);  // some hit the moment between the last look and the opening
        fs::rename(HostAt("v\\twin"), HostAt("v\\b"));
      });
    };
    Begin();
    (void)Bring("v\\a", "v\\b");
    other.join();
    ASSERT_FALSE(WasTold("Disk is full")) << i;
    fs::remove(HostAt("v\\b"));
  }
}

TEST_F(Attack, ASecondNameIsNotLinkedToTheFileThatTheFirstWasAppendedTo) {
  NEEDS(OtherVolume("v"));
  Make("from\\a", "new");
  Make("v\\to\\a", "old");
  ASSERT_TRUE(Run("ln from/a from/b"));
  host.Answer(kAppend).AnswerAlways(kYes);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kDone);
  EXPECT_EQ(Contents("v\\to\\a") + " " + Contents("v\\to\\b"), "oldnew new");
}

TEST_F(Attack, NorToAnotherFileWithEqualNumbers) {
  NEEDS(OtherVolume("real\\u") && OtherVolume("real\\v"));
  Make("real\\u\\a", "one");
  Make("real\\v\\a", "two");
  ASSERT_TRUE(Run("touch -r real/u/a real/v/a && ln real/u/a real/u/b"));
  NEEDS(Mount("view", "bindfs real"));
  NEEDS(Status("view\\u\\a").st_ino == Status("view\\v\\a").st_ino);
  Begin(kMove);
  EXPECT_EQ(Bring("view\\u\\a", "u"), kDone);
  EXPECT_EQ(Bring("view\\v\\a", "v"), kDone);
  EXPECT_EQ(Contents("u") + Contents("v"), "onetwo");
}

TEST_F(Attack, CommentsThatCouldNotBeWrittenAreToldOf) {
  LetCommentsTravel();
  NEEDS(OtherVolume("v", "4k"));
  Make("from\\a", "text");
  Make("from\\descript.ion", "a comment\r\n");
  host.AnswerAlways(kOk);
  Begin();
  (void)Bring("from", "v\\to");
  operation->Finish();
  EXPECT_TRUE(WasTold("descript.ion"));
}

TEST_F(Attack, AThinDiskLosesNoMovedComment) {
  LetCommentsTravel();
  NEEDS(OtherVolume("disk", "4m"));
  NEEDS(Mount(
      "thin",
      "truncate -s 32M disk/image && mkfs.ext4 -q -O ^has_journal disk/image && mount -o loop disk/image"));
  Make("from\\a", "text");
  Make("from\\descript.ion", "a " + std::string(200'000, 'x') + "\r\n");
  host.AnswerAlways(kOk);
  Begin(kMove);
  EXPECT_EQ(Bring("from\\a", "thin\\a"), kDone);
  (void)Run("cat /dev/zero > disk/rest");
  operation->Finish();
  EXPECT_TRUE(Contents("from\\descript.ion").starts_with("a x"));
}

TEST_F(Attack, ARewrittenSourceStaysAlsoWhenItHasLostOrGainedAName) {
  NEEDS(OtherVolume("v"));
  for (const char* name : {"first", "from\\a", "from\\c", "v\\to\\c"}) Make(name, "old");
  const auto rewrite = [](const std::string& file) {
    return "sleep 0.02 && touch -r " + file + " date && printf new > " + file + " && touch -r date " + file;
  };
  host.meanwhile = [&] { ASSERT_TRUE(Run(rewrite("from/a") + " && ln from/a outside")); };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  EXPECT_EQ(Contents("from\\a"), "new");

  ASSERT_TRUE(Run("ln first second && ln first third"));
  EXPECT_EQ(Bring("first", "v\\first"), kDone);
  EXPECT_EQ(Bring("second", "v\\second"), kDone);
  ASSERT_TRUE(Run(rewrite("third")));
  EXPECT_EQ(Bring("third", "v\\third"), kDone);
  EXPECT_EQ(Status("v\\first").st_ino, Status("v\\second").st_ino);
  EXPECT_EQ(Contents("v\\third"), "new");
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

TEST_F(Attack, DatesArriveOnVolumesThatTakeBothTimesOrNone) {
  Make("from\\a", "text");
  MakeFolder("real");
  NEEDS(Mount("view", "bindfs real"));
  ASSERT_TRUE(Run("touch -d @1200000000 from/a && touch real/b"));
  Begin(kMove);
  EXPECT_EQ(Bring("from", "view\\to"), kDone);
  EXPECT_EQ(Status("real\\to\\a").st_mtime, 1'200'000'000);
  EXPECT_EQ(SetTime(At("view\\b"), 0), 0);
  EXPECT_EQ(Status("real\\b").st_mtime, 0);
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

// Sticks and shares often give all files to another user, and only he may date them.
TEST_F(Attack, CopiesArriveAlsoWhereOnlyAnotherUserMayDateThem) {
  Make("from\\small", "small");
  Make("from\\big", std::string(2'000'000, 'b'));
  MakeFolder("real");
  NEEDS(Mount("view", "bindfs -u root -p a+rwX real") && Run("chmod -R a+rwX . && chmod 755 .. from/small"));
  for (OperationKind kind : kBoth) {
    ASSERT_EQ(seteuid(65534), 0);
    Begin(kind);
    const CopyResult result = Bring("from", std::string("view\\") + (kind == kMove ? "moved" : "copied"));
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(result, kDone);
  }
  EXPECT_EQ(List("real"), "copied copied/big copied/small moved moved/big moved/small");
  EXPECT_TRUE(Run("test -x real/copied/small && test -x real/moved/small && ! test -x real/moved/big"));
}

// Some programs put the date back, and some volumes give a new file the number of the one just deleted.
TEST_F(Attack, ATargetThatIsRewrittenWithItsSizeAndDateOrProtectedIsAskedAboutAgain) {
  for (const char* change : {"touch -r b date && printf now > b && touch -r date b", "chmod a-w b"}) {
    for (OperationKind kind : kBoth) {
      Make("a", "new");
      Make("b", "old");
      std::string after;
      host.meanwhile = [&] {
        ASSERT_TRUE(Run(change));
        after = Contents("b");
      };
      host.Answer(kOverwrite).Answer(kSkip);
      Begin(kind);
      EXPECT_EQ(Bring("a", "b"), kSkipped) << change;
      EXPECT_EQ(Contents("b"), after) << change;
      fs::remove(HostAt("b"));
    }
  }
}

TEST_F(Attack, AnOldFileIsNotReplacedByASourceThatWasEmptiedDuringTheQuestion) {
  NEEDS(OtherVolume("v"));
  for (OperationKind kind : kBoth) {
    Make("a", "new");
    Make("v\\a", "old");
    host.meanwhile = [&] { Make("a", ""); };
    host.Answer(kOverwrite).Answer(kSkip);
    Begin(kind);
    EXPECT_EQ(Bring("a", "v\\a"), kSkipped);
    EXPECT_EQ(Contents("v\\a"), "old");
  }
}

TEST_F(Attack, ASourceThatIsSavedDuringAQuestionIsCopiedAsItIsAfterIt) {
  NEEDS(OtherVolume("v"));
  for (OperationKind kind : kBoth) {
    for (bool late : {false, true}) {
      const std::string where = std::string(kind == kMove ? "move" : "copy") + (late ? ", late" : "");
      Make("a", std::string(200'000, 'o'));
      if (!late) Make("v\\a", "backup");
      host.meanwhile = [&] {
        Make("saved", "a newer version" + std::string(200'000, 'n'));
        fs::rename(HostAt("saved"), HostAt("a"));
        usleep(250'000);  // no user answers at once
      };
      host.Answer(kOverwrite);
      Operation& running = Begin(kind);
      // Late: somebody else takes the name while the copy is written.
      EXPECT_EQ(
          late ? BringMeddled(running, "a", "v\\a", [&] { Make("v\\a", "backup"); }) : Bring("a", "v\\a"),
          kDone)
          << where;
      EXPECT_TRUE(Contents("v\\a").starts_with("a newer version")) << where;
      EXPECT_EQ(List("."), kind == kMove ? "v v/a" : "a v v/a") << where;
      fs::remove(HostAt("v\\a"));
    }
  }
}

TEST_F(Attack, AlsoWhenItIsSavedBeforeARetry) {
  Make("from\\a", "old");
  Make("to\\a");
  NEEDS(Run("chattr +a to"));  // takes new names, but gives none up
  host.meanwhile = [&] {       // the overwrite question; then "Access denied"
    host.meanwhile = [&] { EXPECT_TRUE(Run("chattr -a to && echo new > from/a")); };
  };
  host.Answer(kOverwrite).Answer(buttons::SkipRetryAbort::kRetry);
  Begin();
  EXPECT_EQ(Bring("from\\a", "to\\a"), kDone);
  EXPECT_EQ(Contents("to\\a"), "new\n");
}

TEST_F(Attack, ACompleteCopyStaysWhenItsSourceGoesDuringAQuestion) {
  NEEDS(OtherVolume("v"));
  for (OperationKind kind : kBoth) {
    Make("a", std::string(200'000, 'n'));
    host.meanwhile = [&] { fs::remove(HostAt("a")); };
    host.Answer(kOverwrite);
    BringMeddled(Begin(kind), "a", "v\\a", [&] { Make("v\\a", "backup"); });
    EXPECT_EQ(Contents("v\\a").size(), 200'000u);
    fs::remove(HostAt("v\\a"));
  }
}

TEST_F(Attack, SoIsOneThatWasCopiedAheadDuringTheQuestionAboutAnother) {
  NEEDS(OtherVolume("v"));
  for (OperationKind kind : kBoth) {
    for (const std::string saved : {"a longer text", ""}) {
      Make("d\\a", "new");
      Make("d\\b", "draft");
      Make("v\\d\\a", "old");
      host.meanwhile = [&] {
        EXPECT_EQ(Contents("v\\d\\b"), "draft");  // else this test shows nothing
        Make("d\\b", saved);
        usleep(700'000);
      };
      host.Answer(kOverwrite);
      if (saved.empty()) host.Answer(kSkip);  // what has become less is asked about
      Begin(kind);
      EXPECT_EQ(Bring("d", "v\\d"), saved.empty() ? kSkipped : kDone);
      EXPECT_EQ(Contents("v\\d\\b"), saved.empty() ? "draft" : saved);
      EXPECT_EQ(List("d"), kind == OperationKind::Copy ? "a b" : saved.empty() ? "b" : "");
      fs::remove_all(HostAt("v\\d"));
    }
  }
}

TEST_F(Attack, ASourceStaysWhenItsCopyWasRewrittenWithItsSizeAndDate) {
  NEEDS(OtherVolume("v"));
  for (const char* name : {"from\\a", "from\\b", "v\\to\\b"}) Make(name, "text");
  host.meanwhile = [&] {
    ASSERT_TRUE(Run("touch -r v/to/a date && printf next > v/to/a && touch -r date v/to/a"));
  };
  host.Answer(kOverwrite).Answer(SkipRetrySkipAll::kSkip);
  Begin(kMove);
  EXPECT_EQ(Bring("from", "v\\to"), kSkipped);
  EXPECT_EQ(Contents("from\\a") + Contents("from\\b"), "text<missing>");
}

TEST_F(Attack, AFileThatComesWhileItsFolderIsDeletedKeepsItsComment) {
  LetCommentsTravel();
  Make("d\\descript.ion", "old comment\r\n");
  Make("d\\sub\\protected");
  Protect("d\\sub\\protected");
  host.meanwhile = [&] {
    Make("d\\new");
    Make("d\\descript.ion", "new comment\r\n");
  };
  host.AnswerAlways(kFirstAnswer);
  EXPECT_EQ(Delete("d"), kSkipped);
  EXPECT_EQ(List("d"), "descript.ion new");
}
