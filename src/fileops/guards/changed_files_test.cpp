// Files that others change, save or delete while they are copied or the user is asked about them.
#include <fcntl.h>

#include <fstream>

#include "fileops/guards/attack_test_support.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "platform/files/new_file.h"

namespace {

namespace fs = std::filesystem;
using buttons::OneAllSkip;
using buttons::SkipRetrySkipAll;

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

TEST_F(Attack, WhatAnotherOperationIsWritingIsNotCopied) {
  const std::string crashed = ".zv99999999-1";
  for (const std::string& name : {std::string("a"), HiddenNameWith(7), crashed}) Make("from\\" + name);
  MakeFolder("from\\" + HiddenNameWith(8));
  Begin();
  EXPECT_EQ(Bring("from", "to"), kDone);
  EXPECT_EQ(List("to"), crashed + " a");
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

}  // namespace
