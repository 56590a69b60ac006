#include "foundation/files/look_up.h"

#include "foundation/text/path_text.h"

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "tools/rename/rename_run.h"
#include "tools/rename/saved_renames.h"
#include "tools/test_support.h"

namespace tools {

namespace {

std::string NewName(const RenameSettings& settings, const std::string& name, int index = 0,
                    DosTime date = PackDosTime({2003, 7, 4, 9, 5, 2})) {
  return NameToHost(
      RenameRule(settings).NewName("c:\\grand\\parent\\" + NameFromHost(name), date, index).value_or("!"));
}

TEST(RenameRule, Masks) {
  const struct {
    const char *mask, *name, *result;
    int index = 0;
  } cases[] = {{"[N3-5]", "report.final.txt", "por"},
               {"[N-3-]", "holiday", "day"},
               {"[N2,2][N-4-2]", "größer", "rööße"},
               {"[P]-[G][1]", "a", "parent-grandc"},
               {"[C8+2:3]", "a", "012", 2},
               {"[C-5+1:3]", "a", "-04", 1},
               {"[Caa]", "a", "ba", 26},
               {"[Cy]", "a", "a", 2},
               {"[U][N]x[n]x", "a", "AXx"},
               {"[F][N]", "mY fiLe", "My File"},
               {"[YMD] [t]", "a", "20030704 09.05.02"},
               {"[[]a]]", "a", "[a]"},
               {"9:30? [N]*", "a", "9:30? a*"},
               {"a/b", "a", "!"},
               {"[Q]", "a", "!"},
               {"[/]", "a", "!"},
               {"a]", "a", "!"},
               {"[N-]", "a", "!"},
               {"[1-]", "a", "!"},
               {"[C:300]", "a", "!"},
               {"...", "a", "!"},
               {"", "a", "!"}};
  for (const auto& c : cases)
    EXPECT_EQ(NewName({.name = c.mask, .extension = ""}, c.name, c.index), c.result) << c.mask;
  for (const char* name : {"a", "a.b.c", ".profile", "end.", "a\\b:c", "bro\xFFken ", "..."})
    EXPECT_EQ(NewName({}, name), name);
  EXPECT_EQ(NewName({.name = "[Y]"}, "a", 0, kNoDate), "!");
  EXPECT_EQ(NewName({.name = "[C]", .counterStart = "B", .counterWidth = 3}, "a", 1), "AAC");
}

TEST(RenameRule, SearchReplaceAndCase) {
  const struct {
    RenameSettings settings;
    const char *name, *result;
  } cases[] = {
      {{.search = "a?c", .replace = "x?z"}, "ABCabc", "xBzxbz"},
      {{.search = "(*)"}, "a(1)b(2).c", "ab.c"},
      {{.search = "-*", .replace = "_*"}, "a-b.c", "a_b.c"},
      {{.search = ":", .replace = "."}, "9:30", "9.30"},
      {{.search = "a", .replace = "..\\"}, "ab", "!"},
      {{.search = "(\\d+)-(x)?", .replace = "$2<$1>", .regex = true}, "1-22-X", "<1>X<22>"},
      {{.search = "^", .replace = "x", .regex = true}, "ab", "xab"},
      {{.search = "b(.)", .replace = "$1", .regex = true, .substitute = true}, "abc", "c"},
      {{.search = "z", .replace = "y", .regex = true, .substitute = true}, "abc", "!"},
      {{.search = "(", .regex = true}, "a", "!"},
      {{.nameCase = NameCase::EachWord}, "äB cD.eF.TXT", "Äb Cd.Ef.txt"},
      {{.nameCase = NameCase::FirstLetter}, "aB cD", "Ab cd"},
  };
  for (const auto& c : cases) EXPECT_EQ(NewName(c.settings, c.name), c.result) << c.name;
  EXPECT_EQ(RenameRule({.search = "ab)", .regex = true}).FaultInExpression(), 2u);
}

class Renaming : public ToolTest {
 protected:
  ~Renaming() override { SetSettingsForTests({}); }
  void List(const std::vector<std::string>& names) {
    for (const std::string& name : names) rows.push_back({{.Name = Make("in\\" + name, name)}});
  }
  void Run(const RenameSettings& settings) {
    RunRenames({.path = At("in")}, rows, FoldersOf(rows), RenameRule(settings), undo, host, progress);
  }
  void Undo() { UndoRenames(undo, rows, host, progress); }

  std::vector<RenameRow> rows;
  UndoList undo;
};

TEST_F(Renaming, RotatesNamesWithTheirComments) {
  Settings settings;
  settings.copyComments |= 8;
  SetSettingsForTests(settings);
  List({"3", "1", "2"});
  Make("in\\descript.ion", "1 one\r\n2 two\r\n");
  Run({.name = "[C]"});
  EXPECT_EQ(Contents("in\\1") + Contents("in\\2") + Contents("in\\3"), "312");
  EXPECT_TRUE(rows.empty());
  const auto comments = [&] {
    const FileComments file(At("in"));
    return file.Get("1") + "," + file.Get("2") + "," + file.Get("3");
  };
  EXPECT_EQ(comments(), ",one,two");
  Undo();
  EXPECT_EQ(Contents("in\\1") + Contents("in\\2") + Contents("in\\3"), "123");
  EXPECT_EQ(comments(), "one,two,");
}

TEST_F(Renaming, SwapFailsAndHiddenStrangerStopsTheRun) {
  host.AnswerAlways(kOk);
  List({"2", "1"});
  Run({.name = "[C]"});
  EXPECT_EQ(std::ranges::count_if(rows, &RenameRow::failed), 2);
  Make("in\\.1");
  Run({.name = ".[N]"});
  EXPECT_EQ(host.Questions().back().text, LoadLangString(text::kNameExistsInFolder));
  EXPECT_EQ(NamesIn("in"), ".1 1 2");
}

TEST_F(Renaming, ABlockedUndoLeavesNoTemporaryName) {
  host.AnswerAlways(kOk);
  List({"1.txt", "2.txt", "3.txt"});
  Run({.name = "[C2]"});
  Make("in\\1.txt", "stranger");
  Undo();
  EXPECT_EQ(NamesIn("in"), "1.txt 2(2).txt 2.txt 3.txt");
  EXPECT_EQ(Contents("in\\1.txt") + Contents("in\\2(2).txt"), "stranger2.txt");
  EXPECT_TRUE(host.Questions().back().text.ends_with("2(2).txt."));
}

TEST_F(Renaming, WhatCouldNotBeUndoneCanBeTriedAgain) {
  host.AnswerAlways(kOk);
  List({"a", "b", "c"});
  Run({.name = "[N]x"});
  Make("in\\b", "stranger");
  Undo();
  EXPECT_EQ(NamesIn("in"), "a b bx c");
  ASSERT_EQ(Remove(At("in\\b")), 0);
  Undo();
  EXPECT_EQ(NamesIn("in"), "a b c");
  EXPECT_TRUE(undo.pairs.empty());
}

TEST_F(Renaming, SearchResultsFollowARunAndItsUndoing) {
  rows.push_back({{.Name = MakeFolder("in\\5"), .Attr = attr::kFolder}});
  List({"5\\1", "5\\2", "5\\3"});
  tfilecollection list;
  list.InsertAll(std::vector{rows[0].entry, rows[1].entry, rows[2].entry, rows[3].entry,
                             FileData{.Name = Make("in\\5\\unselected")}});
  PanelState& panel = Panel(kLeft);
  panel.SetList(std::move(list));
  const auto shown = [&] {
    std::set<std::string> paths;
    for (const FileItemPtr& item : panel.List()) paths.insert(item->Name.substr(At("in").size() + 1));
    return paths;
  };
  const auto before = shown();
  RenameInResults(panel,
                  RunRenames({.path = At()}, rows, {}, RenameRule({.name = "[C]"}), undo, host, progress));
  EXPECT_EQ(shown(), (std::set<std::string>{"1", "1\\2", "1\\3", "1\\4", "1\\unselected"}));
  RenameInResults(panel, UndoRenames(undo, rows, host, progress));
  EXPECT_EQ(shown(), before);
  panel.SetList(tfilecollection());
}

TEST_F(Renaming, EntriesFollowTheirFolder) {
  rows.push_back({{.Name = MakeFolder("in\\sub"), .Attr = attr::kFolder}});
  List({"sub\\a"});
  Run({.name = "x[N]"});
  EXPECT_EQ(Contents("in\\xsub\\xa"), "sub\\a");
  Undo();
  EXPECT_EQ(Contents("in\\sub\\a"), "sub\\a");
}

TEST_F(Renaming, AFolderThatTookThePlaceOfTheListedOneIsLeftAlone) {
  host.AnswerAlways(kOk);
  List({"a", "sub\\b"});
  for (const char* name : {"foreign\\a", "foreign\\1", "foreign\\sub\\b"}) Make(name);
  const SeenFolders seen = FoldersOf(rows);
  const auto start = [&] {
    RunRenames({.path = At()}, rows, seen, RenameRule({.name = "[C]"}), undo, host, progress);
  };
  ASSERT_TRUE(Shell("mv in aside && ln -s foreign in"));
  start();
  EXPECT_EQ(host.Questions().back().text, LoadLangString(text::kFolderHasChanged));
  EXPECT_EQ(NamesIn("foreign"), "1 a sub");
  ASSERT_TRUE(Shell("rm in && mv aside in"));
  start();
  EXPECT_EQ(NamesIn("in"), "1 sub");
  ASSERT_TRUE(Shell("mv in aside && mv foreign in"));
  Undo();
  EXPECT_EQ(NamesIn("in"), "1 a sub");
  ASSERT_TRUE(Shell("rm -r in && mv aside in"));
  Undo();
  EXPECT_EQ(NamesIn("in") + " " + NamesIn("in\\sub"), "a sub b");
}

// Local folders, with a user who cancels at some rename.
class Cancelling : public PlaceProvider {
 public:
  PlaceKind Kind() const override { return PlaceKind::Folder; }
  bool Load(Side, const Location&, const LoadOptions&) override { return false; }
  IoError AllNames(const Location&, std::vector<std::string>&, Progress&, OperationHost&) override {
    return 0;
  }
  std::unique_ptr<Renames> BeginRenames(const Location&, Progress& progress, OperationHost&) override {
    return std::make_unique<Counted>(progress, left);
  }

  int left = 0;

 private:
  struct Counted : Renames {
    Counted(Progress& progress, int& left) : progress(progress), left(left) {}
    IoError Rename(const FileData& entry, std::string_view name) override {
      if (--left == 0) progress.Cancel();
      return ::Rename(entry.Name, std::string(FolderOf(entry.Name)).append(name));
    }
    Progress& progress;
    int& left;
  };
};

TEST_F(Renaming, RandomRunsLoseNothingAndUndoRestoresAll) {
  const auto provider = std::make_shared<Cancelling>();
  AddPlaceProvider(provider);
  host.AnswerAlways(kYes);
  std::mt19937 random(1);
  const char* masks[] = {"[C]", "[C12-1]", "[C3]", "[N1]", "[C1+2]", "[C].[N1]"};
  for (int round = 0; round < 150; ++round) {
    ASSERT_TRUE(Shell("rm -rf in"));
    std::vector<std::string> names = {"1", "2", "3",  "4",  "5",  "6",   "7",
                                      "8", "9", "10", "11", "12", "2.0", "3.1"};
    std::ranges::shuffle(names, random);
    names.resize(3 + random() % 12);
    rows.clear();
    List(names);
    provider->left = random() % 40;
    progress.Restart();
    Run({.name = masks[random() % std::size(masks)], .extension = ""});
    ASSERT_EQ(std::ranges::count(NamesIn("in"), ' ') + 1, std::ssize(names));
    for (const RenameRow& row : rows) ASSERT_TRUE(PathExists(row.entry.Name)) << row.entry.Name;
    while (!undo.pairs.empty()) {
      provider->left = 1 + random() % 20;
      progress.Restart();
      Undo();
    }
    for (const std::string& name : names) ASSERT_EQ(Contents("in\\" + name), name) << round;
  }
  ForgetPlaceProviders();
}

TEST_F(Renaming, SavedSettingsComeBack) {
  const IniFile file(At("settings.ini"));
  const RenameSettings settings{.name = "",
                                .search = " \"a\" ",
                                .counterStart = "aa",
                                .counterWidth = 4,
                                .nameCase = NameCase::Upper,
                                .regex = true};
  const std::string name = SavedRenameName("a[b]=c");
  ASSERT_EQ(SaveRename(file, name, settings), 0);
  EXPECT_EQ(SavedRenames(file), std::vector<std::string>{"a(b)_c"});
  EXPECT_EQ(LoadRename(file, name), settings);
  ASSERT_EQ(DeleteRename(file, name), 0);
  EXPECT_TRUE(SavedRenames(file).empty());
}

}  // namespace

}  // namespace tools
