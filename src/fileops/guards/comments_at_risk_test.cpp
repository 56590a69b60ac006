// Comments that travel with their files, and description files that others write meanwhile.
#include <csignal>

#include "fileops/guards/attack_test_support.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"

namespace {

namespace fs = std::filesystem;
using buttons::OneAllSkip;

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

}  // namespace
