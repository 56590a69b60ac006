// Folders that are swapped for others or for links while something is copied, moved or deleted in them.
#include <fcntl.h>

#include <atomic>

#include "fileops/attributes.h"
#include "fileops/copy/copy_plan.h"
#include "fileops/guards/attack_test_support.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/work_folder.h"

namespace {

namespace fs = std::filesystem;
using buttons::OneAllSkip;
using buttons::SkipCancel;
using buttons::SkipRetrySkipAll;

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

}  // namespace
