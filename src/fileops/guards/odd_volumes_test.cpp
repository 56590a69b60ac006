// Volumes that fill up, fail, ignore case or cannot hold all that a copy brings.
#include <sys/inotify.h>
#include <sys/resource.h>

#include <fstream>

#include "fileops/guards/attack_test_support.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/entry_target.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"

namespace {

namespace fs = std::filesystem;
using buttons::SkipRetrySkipAll;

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

}  // namespace
