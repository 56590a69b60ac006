#include "foundation/files/edited_copies.h"

#include <sys/stat.h>
#include <unistd.h>

#include <regex>

#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/ini_file.h"
#include "platform/paths.h"
#include "platform/test_support.h"

namespace {

class EditedCopies : public PrivateFolders {
 protected:
  EditedCopies() {
    SetClockForTests([this] { return now; }, [](int) {});
  }
  ~EditedCopies() override {
    EndEditedCopies();
    SetClockForTests({}, {});
  }

  std::string NewCopy() {
    const std::string path = NewCopyFolder() + "\\a.txt";
    EXPECT_EQ(ReplaceContents(path, "old"), 0);
    return path;
  }
  EditedCopy Packed(const std::string& path) {
    return {.path = path, .question = "Repack?", .writeBack = [this](const std::string& copy) {
              std::string contents;
              EXPECT_EQ(ReadContents(copy, contents), 0);
              written += contents + ";";
              return succeeds;
            }};
  }
  // Lets a second pass; the answers are "left over" and "something was finished".
  std::pair<bool, bool> Tick(int ms = 1000) {
    now += ms;
    const CopiesLeft left = CheckEditedCopies(host);
    return {left.some, left.finished};
  }
  static bool Exists(const std::string& path) {
    Entry entry;
    return Stat(path, entry) == 0;
  }
  // $1 is date and size of each listed copy, $2 what follows them.
  static void RewriteStamps(const char* format) {
    IniFile list(KnownDir(Known::Temporary) + "\\zarvane-copies.ini");
    for (const auto& [key, value] : list.Section("LeftCopies")) {
      const std::size_t cut = value.find('|');
      const std::string stamp =
          std::regex_replace(value.substr(0, cut), std::regex("^(\\S+ \\S+) ?(.*)$"), format);
      EXPECT_EQ(list.Set("LeftCopies", key, stamp + value.substr(cut)), 0);
    }
  }
  static std::string FolderOfCopy(const std::string& path) { return path.substr(0, path.rfind('\\')); }

  std::int64_t now = 100'000;
  ScriptedHost host;
  std::string written;
  bool succeeds = true;
};

using Pair = std::pair<bool, bool>;

}  // namespace

TEST_F(EditedCopies, GoWhenWhatShowsThemIsDone) {
  bool shown = true;
  const std::string first = NewCopy(), second = NewCopy();
  EXPECT_NE(first, second);
  EditedCopy copy = Packed(first);
  copy.inUse = [&] { return shown; };
  WatchEditedCopy(copy);
  EXPECT_EQ(Tick(), Pair(true, false));
  shown = false;
  EXPECT_EQ(Tick(), Pair(false, true));
  EXPECT_FALSE(Exists(FolderOfCopy(first)));
  EXPECT_TRUE(host.Questions().empty());

  shown = true;
  copy.path = second;
  WatchEditedCopy(copy);
  ASSERT_EQ(ReplaceContents(second, "new"), 0);  // the same size, at once
  EXPECT_EQ(Tick(), Pair(true, false));          // not while it is shown
  shown = false;
  host.Answer(kYes);
  EXPECT_EQ(Tick(), Pair(false, true));
  EXPECT_EQ(written, "new;");
  EXPECT_FALSE(Exists(second));
}

// Editors of tags and photos can keep the date of a file.
TEST_F(EditedCopies, CountAsChangedUnderTheirOldDateButNotWhenTheyWereOnlyTouched) {
  constexpr off_t kTooLargeToCompare = 100 << 20;
  const std::string other = HostAt("other"),
                    edit = "touch -r $0 " + other + "; printf new 1<>$0; touch -r " + other + " $0";
  const struct {
    std::string command;
    off_t size;
    bool changes;
  } cases[] = {
      {edit, 3, true},
      {edit, kTooLargeToCompare, true},
      {"chmod 640 $0; ln $0 " + other + "2; rm " + other + "2", 3, false},
      {"cat $0 >/dev/null", kTooLargeToCompare, false},
  };
  Make("edit", "#!/bin/sh\nsleep 30 & wait\n");
  chmod(HostAt("edit").c_str(), 0755);
  for (const auto& c : cases) {
    const std::string watched = NewCopy(), left = NewCopy();
    Process editor;
    ASSERT_EQ(Start({At("edit"), {}, At()}, &editor), 0);
    for (const std::string& path : {watched, left}) ASSERT_EQ(truncate(HostPath(path).c_str(), c.size), 0);
    WatchEditedCopy({.path = left, .program = editor});
    EndEditedCopies();
    Terminate(editor);
    WatchEditedCopy({.path = watched, .inUse = [] { return false; }, .question = "Repack?"});
    for (const std::string& path : {watched, left})
      ASSERT_EQ(std::system(("sh -c '" + c.command + "' '" + HostPath(path) + "'").c_str()), 0);

    const std::size_t asked = host.Questions().size();
    if (c.changes) host.Answer(kNo);
    EXPECT_EQ(Tick(), Pair(false, true));
    EXPECT_EQ(host.Questions().size() - asked, c.changes ? 1u : 0u) << c.command << c.size;
    WipeUnchangedCopies();
    EXPECT_EQ(Exists(left), c.changes) << c.command << c.size;
  }
}

TEST_F(EditedCopies, StayWhenTheirChangesAreNowhereElse) {
  struct {
    int answer;
    bool succeeds, stays;
  } cases[] = {{kYes, true, false}, {kYes, false, true}, {kNo, true, false}, {kCancel, true, true}};
  for (const auto& c : cases) {
    const std::string path = NewCopy();
    EditedCopy copy = Packed(path);
    copy.inUse = [] { return false; };
    WatchEditedCopy(copy);
    succeeds = c.succeeds;
    ASSERT_EQ(ReplaceContents(path, "changed"), 0);
    host.Answer(c.answer);
    if (c.stays) host.Answer(kOk);  // where the copy is kept
    EXPECT_EQ(Tick(), Pair(false, true));
    EXPECT_EQ(Exists(path), c.stays) << c.answer << c.succeeds;
  }
}

TEST_F(EditedCopies, OneThatChangesDuringItsQuestionIsOfferedAgain) {
  const std::string path = NewCopy();
  EditedCopy copy = Packed(path);
  copy.inUse = [] { return false; };
  WatchEditedCopy(copy);
  ASSERT_EQ(ReplaceContents(path, "changed"), 0);
  host.meanwhile = [&] { ASSERT_EQ(ReplaceContents(path, "changed again"), 0); };
  host.Answer(kNo).Answer(kYes);
  EXPECT_EQ(Tick(), Pair(true, false));
  EXPECT_EQ(Tick(), Pair(false, true));
  EXPECT_EQ(written, "changed again;");
}

TEST_F(EditedCopies, OneThatOthersGoBackIntoStaysAndIsOfferedAfterThem) {
  const std::string archive = NewCopy(), file = NewCopy();
  EditedCopy outer = Packed(archive);
  outer.inUse = [] { return false; };
  outer.wanted = [] { return true; };
  WatchEditedCopy(outer);
  WatchEditedCopy({.path = file, .writeBack = [&](const std::string&) {
                     return ReplaceContents(archive, "with the file") == 0;
                   }});
  ASSERT_EQ(ReplaceContents(archive, "changed"), 0);
  host.Answer(kYes);
  EXPECT_EQ(Tick(), Pair(true, false));
  EXPECT_TRUE(Exists(archive));

  ASSERT_EQ(ReplaceContents(file, "edited"), 0);
  host.Answer(kYes);
  OfferEditedCopies(host);
  EXPECT_EQ(written, "changed;with the file;");
}

TEST_F(EditedCopies, AreOfferedAgainAndAgainWhenTheirProgramHandedThemOn) {
  Make("edit", "#!/bin/sh\nexit 0\n");
  chmod(HostAt("edit").c_str(), 0755);
  const std::string path = NewCopy();
  EditedCopy copy = Packed(path);
  ASSERT_EQ(Start({At("edit"), {}, At()}, &copy.program), 0);
  ASSERT_TRUE(copy.program.Wait(10'000));
  WatchEditedCopy(copy);
  EXPECT_EQ(Tick(), Pair(true, false));
  EXPECT_EQ(Tick(60'000), Pair(true, false));
  EXPECT_TRUE(Exists(path));

  ASSERT_EQ(ReplaceContents(path, "one"), 0);
  Tick();
  ASSERT_EQ(ReplaceContents(path, "one, two"), 0);
  Tick();
  EXPECT_EQ(written, "");  // still being written
  host.Answer(kYes);
  Tick(2000);
  EXPECT_EQ(written, "one, two;");
  EXPECT_TRUE(Exists(path));
  EXPECT_EQ(Tick(5000), Pair(true, false));

  ASSERT_EQ(ReplaceContents(path, "three"), 0);
  host.Answer(kYes);
  OfferEditedCopies(host);
  EXPECT_EQ(written, "one, two;three;");
  EndEditedCopies();
  EXPECT_FALSE(Exists(path));

  ASSERT_EQ(ReplaceContents(path, "saved after the end"), 0);
  EXPECT_TRUE(MayHoldEditedCopy(FolderOfCopy(path)));
  host.Answer(kOk);
  TellOfLeftCopies(host);
}

TEST_F(EditedCopies, AreLeftWithAProgramThatStillRuns) {
  Make("edit", "#!/bin/sh\nsleep 30 & wait\n");
  chmod(HostAt("edit").c_str(), 0755);
  const std::string path = NewCopy();
  EditedCopy copy = Packed(path);
  ASSERT_EQ(Start({At("edit"), {}, At()}, &copy.program), 0);
  WatchEditedCopy(copy);
  EXPECT_EQ(Tick(10'000), Pair(true, false));
  EXPECT_TRUE(EditedCopiesInUse());
  EndEditedCopies();
  EXPECT_TRUE(Exists(path));
  Terminate(copy.program);

  TellOfLeftCopies(host);
  EXPECT_TRUE(host.Questions().empty());
  ASSERT_EQ(ReplaceContents(path, "saved after the end"), 0);
  host.Answer(kOk);
  for (int start = 0; start < 2; ++start) TellOfLeftCopies(host);
  EXPECT_EQ(host.Questions().size(), 1u);
}

TEST_F(EditedCopies, AreNotedBeforeAnyCrashButNotNamedWhileARunWatchesThem) {
  const std::string path = NewCopy();
  WatchEditedCopy(Packed(path));
  EXPECT_TRUE(MayHoldEditedCopy(FolderOfCopy(path)));
  ASSERT_EQ(ReplaceContents(path, "changed"), 0);
  TellOfLeftCopies(host);
  EXPECT_TRUE(host.Questions().empty());
  EndEditedCopies();
  host.Answer(kOk);
  for (int start = 0; start < 2; ++start) TellOfLeftCopies(host);
  EXPECT_EQ(host.Questions().size(), 1u);
  EXPECT_TRUE(MayHoldEditedCopy(FolderOfCopy(path))) << "the user was told where it is";
  WipeFolder(FolderOfCopy(path));
  TellOfLeftCopies(host);
  EXPECT_FALSE(MayHoldEditedCopy(FolderOfCopy(path)));
}

TEST_F(EditedCopies, UnchangedOnesGoAtTheNextStartUnlessAProgramWorksWithThem) {
  Make("edit", "#!/bin/sh\nsleep 30 & wait\n");
  chmod(HostAt("edit").c_str(), 0755);
  const std::string path = NewCopy(), other = NewCopy(), unsaved = FolderOfCopy(path) + "\\.a.txt.swp";
  Process editor;
  ASSERT_EQ(Start({At("edit"), {}, FolderOfCopy(path)}, &editor), 0);
  for (const std::string& each : {path, other}) WatchEditedCopy({.path = each, .program = editor});
  WipeUnchangedCopies();
  EXPECT_TRUE(Exists(other)) << "a run watches it";
  EndEditedCopies();
  WipeUnchangedCopies();
  EXPECT_TRUE(Exists(path));
  EXPECT_FALSE(Exists(other));
  for (const char* stamp : {"$1 $2", "$1"}) {  // an older version did not note when
    RewriteStamps(stamp);
    WipeUnchangedCopies();
    EXPECT_TRUE(MayHoldEditedCopy(FolderOfCopy(other))) << "a window may still save it";
  }
  RewriteStamps("$1 1");  // long ago
  WipeUnchangedCopies();
  EXPECT_FALSE(Exists(FolderOfCopy(other)));
  EXPECT_FALSE(MayHoldEditedCopy(FolderOfCopy(other)));

  Terminate(editor);
  for (int i = 0; i < 200 && JobRunning(editor); ++i) usleep(50'000);
  ASSERT_EQ(ReplaceContents(unsaved, "typed before the power failed"), 0);
  WipeUnchangedCopies();
  EXPECT_TRUE(Exists(path));
  ASSERT_EQ(Remove(unsaved), 0);
  WipeUnchangedCopies();
  EXPECT_FALSE(Exists(path));

  ASSERT_EQ(ReplaceContents(path, "saved by a window that still showed it"), 0);
  WipeUnchangedCopies();
  host.Answer(kOk);
  TellOfLeftCopies(host);
  EXPECT_TRUE(Exists(path));
}

TEST_F(EditedCopies, ADocumentThatWasSavedBesideOneIsNamedAtTheNextStart) {
  const std::string path = NewCopy(), folder = FolderOfCopy(path) + "\\";
  WatchEditedCopy({.path = path, .inUse = [] { return false; }});
  usleep(20'000);  // the clock of a file system may be this coarse
  ASSERT_EQ(ReplaceContents(folder + "a.odt", "saved as"), 0);
  ASSERT_EQ(ReplaceContents(folder + "a.txt~", "an editor's backup"), 0);
  Tick();
  EXPECT_FALSE(Exists(path));
  EXPECT_TRUE(MayHoldEditedCopy(FolderOfCopy(path)));
  host.Answer(kOk);
  TellOfLeftCopies(host);
  ASSERT_EQ(host.Questions().size(), 1u);
  EXPECT_NE(host.Questions()[0].text.find("a.odt"), std::string::npos) << host.Questions()[0].text;
}

TEST_F(EditedCopies, ChangesThatAreNowhereElseOutliveAKilledRun) {
  const std::string path = NewCopy(), list = KnownDir(Known::Temporary) + "\\zarvane-copies.ini";
  EditedCopy copy = Packed(path);
  copy.wanted = [] { return true; };
  WatchEditedCopy(copy);
  ASSERT_EQ(ReplaceContents(path, "changed"), 0);
  Tick();
  host.Answer(kCancel).Answer(kOk);
  Tick(5000);
  ASSERT_EQ(host.Questions().size(), 2u);
  std::string lines;
  ASSERT_EQ(ReadContents(list, lines), 0);
  EndEditedCopies();
  ASSERT_EQ(ReplaceContents(list, lines), 0);  // as a killed run leaves it
  WipeUnchangedCopies();
  EXPECT_TRUE(Exists(path));
}

TEST_F(EditedCopies, AtTheEndOnlyFoldersThatWereHandedOnStay) {
  WorkFolder first = WorkFolder::Create(), handedOn = WorkFolder::Create();
  const WorkFolder leftBehind = std::move(first);
  const std::string kept = handedOn.Keep();
  WipeOwnedWorkFolders();
  EXPECT_FALSE(Exists(leftBehind.Path()));
  Entry folder;
  EXPECT_EQ(Stat(kept, folder), 0);
  EXPECT_EQ(folder.mode & 0777, 0700u);
}
