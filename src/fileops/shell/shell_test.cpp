#include <sys/stat.h>

#include <algorithm>

#include "fileops/copy/copy_engine.h"
#include "fileops/job/panel_entries.h"
#include "fileops/shell/associations.h"
#include "fileops/shell/context_menu.h"
#include "fileops/shell/shell_folders.h"
#include "fileops/shell/templates.h"
#include "fileops/shell/uri_list.h"
#include "fileops/test_support.h"
#include "foundation/files/launch.h"
#include "panels/model/shell_place.h"
#include "panels/navigation.h"
#include "panels/test_support.h"
#include "platform/desktop/trash.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/registry.h"

namespace shell {
namespace {

using UriList = PrivateFolders;

TEST_F(UriList, EveryNameComesBack) {
  const Carried files{.paths = {At(NameFromHost("a b#%41\n\\*?.")), At(NameFromHost("bro\xFFken"))},
                      .cut = true};
  EXPECT_EQ(ReadUriList(WriteUriList(files.paths)).paths, files.paths);
  EXPECT_EQ(ReadCopiedFiles(WriteCopiedFiles(files)), files);
}

TEST_F(UriList, TakesOnlyLocalFilesAndWebAddresses) {
  const std::pair<const char*, Carried> cases[] = {
      {"# note\r\nfile://localhost/a%20b/\r\nfile:/c", {.paths = {"c:\\a b", "c:\\c"}}},
      {"https://host/x\nhttps://host/y", {.url = "https://host/x"}},
      {"https://host/x\nfile:///a", {.paths = {"c:\\a"}, .foreign = true}},
      {"file://other/a", {.foreign = true}},
      {"file:///a%00b", {.foreign = true}},
      {"file:///a/%2e%2e/b", {.foreign = true}},
      {"file:///", {.foreign = true}},
      {"trash:///a", {.foreign = true}},
      {"", {}},
  };
  for (const auto& [text, carried] : cases) EXPECT_EQ(ReadUriList(text), carried) << text;
}

TEST_F(UriList, APlainPathStaysInItsLine) {
  const std::vector<std::string> paths{"c:\\a b#", "c:\\" + NameFromHost("x\nreboot")};
  EXPECT_EQ(WritePlainPaths(paths), "/a b#\nfile:///x%0Areboot");
}

using Shortcuts = OperationTest;

TEST_F(Shortcuts, AreLinksWithFreeNamesBesideTheirTargets) {
  for (const std::string& source : {Make("a.txt", "x"), MakeFolder("dir")}) {
    const EntryResult made = BringEntry(Begin(OperationKind::Link), source, source);
    ASSERT_EQ(made.result, kDone);
    std::string text;
    Entry link;
    EXPECT_EQ(ReadLinkText(made.target, text, link), 0);
    EXPECT_EQ(text, HostPath(source));
  }
}

TEST_F(Shortcuts, NeverReplaceWhatTheyLeadTo) {
  const std::string file = Make("file", "only copy");
  ASSERT_EQ(MakeLink("file", At("first")), 0);
  ASSERT_EQ(MakeLink("first", At("second")), 0);
  host.AnswerAlways(kOk);
  for (const std::string& target : {file, At("first")})
    EXPECT_EQ(BringEntry(Begin(OperationKind::Link, overwrite::kAll), At("second"), target).result, kStopped);
  EXPECT_EQ(Contents("second"), "only copy");
}

class ShellPanels : public PanelFolders {
 protected:
  ShellPanels() { AddPlaceProvider(std::make_shared<ShellFolders>()); }
  ~ShellPanels() override { ForgetPlaceProviders(); }
  static std::vector<int> Rows(std::string_view name) {
    std::vector<int> rows;
    for (int row = 0; row < panel().List().Count(); ++row)
      if (panel().List()[row].Name == name) rows.push_back(row);
    return rows;
  }
  static PanelState& panel() { return Panel(kLeft); }
};

TEST_F(ShellPanels, TheSelectionStaysOnItsEntryAmongEqualNames) {
  for (const char* name : {"one\\same", "two\\same", "three\\same"}) ASSERT_EQ(Trash(Make(name)), 0);
  OpenSpecialFolder(kLeft, shell_folder::kTrash);
  ASSERT_EQ(Rows("same").size(), 3u);
  panel().Set(Rows("same")[1], Rows("same")[1], true);
  const std::string chosen = TakeEntries(panel()).PathOf(0);
  ASSERT_EQ(Remove(PathOfEntry(panel(), panel().List()[Rows("same")[0]])), 0);
  RereadPanel(kLeft);
  ASSERT_EQ(panel().SelectedCount(), 1);
  EXPECT_EQ(TakeEntries(panel()).PathOf(0), chosen);
  EXPECT_EQ(EntryMenu(panel(), RowsForMenu(panel()))[0].verb, Verb::Restore);
}

TEST_F(ShellPanels, NoOperationGetsADrive) {
  OpenSpecialFolder(kLeft, shell_folder::kComputer);
  EXPECT_EQ(panel().CursorItem()->Name, "c:");
  EXPECT_TRUE(TakeEntries(panel()).entries.empty());
  OpenParent(kLeft);
  EXPECT_EQ(panel().CursorItem()->Name, "Computer");
  EXPECT_EQ(ShellNameOf(ReadLocation(WriteLocation(panel().location))), shell_folder::kDesktop);
}

TEST_F(ShellPanels, SeveralEntriesShareOnlyCommonVerbs) {
  for (const char* key : {".aa\\shell\\both", ".aa\\shell\\own", ".bb\\shell\\both"})
    ASSERT_EQ(FileTypes().Set(key, {}, ""), 0);
  Make("in\\x.aa"), Make("in\\y.bb");
  LoadPanelPath(kLeft, {.path = At("in")});
  panel().SetAll(true);
  const MenuItems menu = EntryMenu(panel(), RowsForMenu(panel()));
  EXPECT_EQ(std::ranges::count(menu, Verb::OfType, &MenuItem::verb), 1);
  EXPECT_EQ(std::ranges::count(menu, Verb::Rename, &MenuItem::verb), 0);
}

TEST_F(ShellPanels, ManyEntriesAreNotOpenedAtOnce) {
  for (int i = 0; i < 16; ++i) Make("in\\" + std::to_string(i));
  LoadPanelPath(kLeft, {.path = At("in")});
  for (const bool offered : {false, true}) {
    panel().SetAll(true);
    if (offered) panel().Set(1, 1, false);
    EXPECT_EQ(std::ranges::count(EntryMenu(panel(), RowsForMenu(panel())), Verb::Open, &MenuItem::verb),
              offered);
  }
}

using TypesOfFiles = PrivateFolders;

TEST_F(TypesOfFiles, AProgramWithBlanksIsAssociatedAndTakenAway) {
  const std::string program = Make("my tools\\show it", "#!/bin/sh\n"), document = Make("a.txt");
  chmod(HostPath(program).c_str(), 0755);
  ASSERT_TRUE(SaveAssociation({}, NormalExtension("t xt"), {program + " -x"}).saved);
  const std::optional<Command> command = ProgramFor(document);
  ASSERT_TRUE(command);
  EXPECT_EQ(command->program, program);
  EXPECT_EQ(command->arguments, (std::vector{Argument().Text("-x"), Argument().Path(document)}));
  EXPECT_EQ(IniFile("WIN.INI").Get("Extensions", "txt"), "\"" + program + "\" -x ^.txt");

  ASSERT_TRUE(SaveAssociation({}, ".txt", {"(none)"}).saved);
  EXPECT_FALSE(ProgramFor(document));
}

TEST_F(TypesOfFiles, FilesWithoutAnExtensionCanHaveAProgram) {
  const std::string file = Make("notes", "x");
  ASSERT_TRUE(SaveAssociation({}, NormalExtension(""), {"true"}).saved);
  EXPECT_EQ(ProgramFor(file).value_or(Command()).program, "true");
}

TEST_F(TypesOfFiles, AnExtensionCannotNameOtherKeys) {
  ASSERT_EQ(FileTypes().Set("my.type\\shell\\open\\command", {}, "true"), 0);
  for (const char* extension : {"my.type", "my.type\\shell", "a/b.c", ".*", ".EXE"})
    EXPECT_FALSE(SaveAssociation({}, extension, {}).saved) << extension;
  EXPECT_TRUE(FileTypes().Get("my.type\\shell\\open\\command"));
}

TEST_F(TypesOfFiles, TemplatesReplaceNothingAndTheirNamesStayOneArgument) {
  const std::string old = Make("old", "kept");
  EXPECT_EQ(CreateFromTemplate({Template::Bytes, {}, {}, "new"}, old), io::kFileExists);
  EXPECT_EQ(Contents("old"), "kept");

  ASSERT_EQ(FileTypes().Set(".nw", {}, "nw_file") | FileTypes().Set("nw_file", {}, "A/B \"c") |
                FileTypes().Set(".nw\\ShellNew", "Command", "edit --new=%1 %2!d!"),
            0);
  Command command;
  ASSERT_EQ(MakeNewCommand(ListTemplates().at(1), At(), 7, command), 0);
  EXPECT_EQ(command.arguments,
            (std::vector{Argument().Text("--new=").Path(At("New A_B 'c.nw")), Argument().Text("7")}));
  EXPECT_EQ(Contents("New A_B 'c.nw"), "");
}

}  // namespace
}  // namespace shell
