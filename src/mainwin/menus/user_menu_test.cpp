#include "mainwin/menus/user_menu.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "foundation/files/edited_copies.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/menus/entry_parameters.h"
#include "mainwin/menus/run_entry.h"
#include "panels/drawing/path_display.h"
#include "panels/load.h"
#include "panels/model/inner_archives.h"
#include "panels/place_provider.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/test_support.h"
#include "platform/files/changing.h"
#include "platform/files/contents.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/registry.h"

namespace {

using Texts = std::vector<std::string>;

class UserMenus : public PanelFolders {
 protected:
  ~UserMenus() override { EndEditedCopies(); }

  // Runs a program whose path has a blank. Gives its arguments, each in brackets.
  std::string ArgumentsOf(std::string param) {
    const std::string program =
        Make("my tools\\show",
             "#!/bin/sh\nfor a; do printf '[%s]' \"$a\"; done >\"$0.new\"; mv \"$0.new\" \"$0.out\"\n");
    EXPECT_EQ(SetMode(program, 0755), 0);
    (void)Remove(program + ".out");
    RunBarEntry({.cmd = program + " -x", .param = std::move(param)});
    for (int i = 0; i < 2000 && Contents("my tools\\show.out") == "<missing>"; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return Contents("my tools\\show.out");
  }
};

TEST_F(UserMenus, MakesItemsSubmenusAndKeys) {
  const Pairs user = {
      {"menu1", "-Tools"},      {"menu2", "Editor"},  {"cmd2", "ed.exe"},        {"key2", "13"},
      {"menu3", "Read again"},  {"cmd3", "cm_Again"}, {"menu4", "--"},           {"menu5", "-"},
      {"menu6", "Other entry"}, {"cmd6", "702"},      {"menu8", "never reached"}};
  ASSERT_EQ(MainSettings().ReplaceSection("user", user), 0);
  const UserMenu menu = MakeUserMenu(ReadEntries(MainSettings(), kStartMenu), CommandNames("cm_Again=540;x"));
  ASSERT_EQ(menu.items.size(), 3u);
  ASSERT_EQ(menu.items[0].items.size(), 2u);
  EXPECT_EQ(menu.items[0].items[0].entry, 2);
  EXPECT_EQ(menu.items[0].items[0].caption, "Editor\tCtrl+Alt+Shift+F1");
  EXPECT_EQ(menu.items[0].items[1].command, 540);
  EXPECT_EQ(menu.items[1].kind, MenuItem::Kind::Separator);
  EXPECT_EQ(menu.items[2].command, 0) << "entries do not call each other";
  ASSERT_EQ(menu.keys.size(), 1u);
  EXPECT_EQ(KeyText(menu.keys[0].stroke), "Ctrl+Alt+Shift+F1");
  EXPECT_EQ(menu.keys[0].command, -2);
}

TEST_F(UserMenus, NoEntryIsLost) {
  const UserEntries many(250, {.title = "x", .cmd = "\"a b\" c", .param = "\"%N\"", .iconic = -1, .key = 3});
  ASSERT_EQ(WriteEntries(MainSettings(), kStartMenu, many), 0);
  EXPECT_NE(WriteEntries(MainSettings(), kStartMenu, {{.title = "two\nlines"}}), 0);
  SetLanguage({{1056, "titel%i"}}, false);
  EXPECT_EQ(ReadEntries(MainSettings(), kStartMenu), many);
  SetLanguage({}, false);
}

TEST_F(UserMenus, ASubmenuGoesWithItsOwnEnd) {
  UserEntries entries = {{"-outer"}, {"-inner"}, {"a"}, {"--"}, {"b"}, {"--"}};
  EXPECT_EQ(MenuDepth(entries, 2), 2);
  RemoveMenuEntry(entries, 0);
  EXPECT_EQ(entries, (UserEntries{{"-inner"}, {"a"}, {"--"}, {"b"}}));
}

TEST_F(UserMenus, WhatAnotherWindowHasChangedMeanwhileStays) {
  const UserEntry a{"a"}, b{"b"}, c{"c"}, one{"-one"}, two{"-two"}, end{"--"}, fresh{"-new"}, added{"added"};
  const UserEntries before = {one, a, end, b, two, c, end};
  const struct {
    UserEntries now, after, merged;
  } cases[] = {
      {before, {b, a}, {b, a}},
      {{fresh, added, end, one, a, end, b, two, c, end}, {b}, {b, fresh, added, end}},
      {{b, two, c, end}, {one, a, end, added, b, two, c, end}, {added, b, two, c, end}},
      {{one, a, end, b, two, {"changed"}, end}, before, {one, a, end, b, two, end, {"changed"}}},
      {{}, before, before},
      {{{"-renamed"}, a, end, b, two, c, end}, {added, one, a, end, b}, {added, one, a, end, b}},
  };
  for (const auto& each : cases) {
    ASSERT_EQ(WriteEntries(MainSettings(), kHotlist, each.now), 0);
    ASSERT_EQ(WriteChanged(MainSettings(), kHotlist, before, each.after), 0);
    EXPECT_EQ(ReadEntries(MainSettings(), kHotlist), each.merged) << "case " << &each - cases;
  }
}

TEST_F(UserMenus, TheHotlistFindsFoldersAndLeadsToThem) {
  for (const char* name : {"a\\x", "b\\y.txt", "b\\z.c", "%HOME%\\x"}) Make(name);
  const UserEntries hotlist = {{"one", "cd \"" + HostAt("a") + "\""},
                               {.title = "two", .cmd = "CD " + At("b") + "\\*.txt", .path = At("a")},
                               {"three", "cd " + At("%HOME%")},
                               {"four", "cd  2 ftp://me@host/pub/"}};
  ASSERT_EQ(WriteEntries(MainSettings(), kHotlist, hotlist), 0);
  EXPECT_EQ(FindInHotlist(hotlist, {.path = At("a") + "\\"}), 1);
  EXPECT_EQ(FindInHotlist(hotlist, {.path = At("b")}), 2) << "with whatever mask";
  EXPECT_EQ(FindInHotlist(hotlist, {.path = At("B")}), 0);
  EXPECT_EQ(FindInHotlist(hotlist, {.path = "0:/pub", .url = "ftp://me@host/pub/", .firewall = 2}), 4);

  RunUserEntry(hotlist, 2, {}, true);
  EXPECT_EQ(GetPanelPathCaption(Panel(kLeft)), At("b") + "\\*.txt");
  EXPECT_EQ(Panel(kLeft).List().Count(), 2);
  EXPECT_EQ(Panel(kRight).GetPanelDir(), At("a") + "\\");
  RunUserEntry(hotlist, 3, {.shift = true}, true);
  EXPECT_EQ(Panel(kLeft).GetPanelDir(), At("%HOME%") + "\\");
  EXPECT_EQ(Tabs(kLeft).Count(), 2);
}

TEST_F(UserMenus, TheHotlistNamesNoCopyOfAnInnerArchive) {
  NoteInnerArchive("c:\\work\\a.tar", {InArchive("c:\\home\\a.tgz", ""), "a.tar"});
  EXPECT_EQ(HotlistPath(InArchive("c:\\work\\a.tar", "dir")), "c:\\home\\a.tgz");
  ForgetInnerArchive("c:\\work\\a.tar");
}

TEST_F(UserMenus, FillsPlaceholders) {
  const PanelValues values{.folder = "c:\\my dir\\", .name = "a b.tar.gz", .otherFolder = "c:\\"};
  const struct {
    const char* stored;
    Texts arguments;
  } cases[] = {
      {"%P%N", {"/my dir/a b.tar.gz"}},
      {"-o=%T%O.x %e", {"-o=/a b.tar.x", "gz"}},
      {"100%% %z x%", {"100%", "x"}},
      {"%M \"%M\" \"1 %n\"", {"", "1 a b.tar.gz"}},
      {"--to=c:\\tmp\\%N", {"--to=/tmp/a b.tar.gz"}},
      {"-v %L", {}},
  };
  for (const auto& each : cases) {
    Texts arguments;
    for (const Parameter& parameter : ExpandParameters(each.stored, values))
      arguments.push_back(parameter.ForProgram().ForHost());
    EXPECT_EQ(arguments, each.arguments) << each.stored;
  }
}

TEST_F(UserMenus, NoNameChangesWhatRuns) {
  for (const std::string name :
       {"a b", "\"q\" 'r'", "$(touch x);`y`", "-rf", "two\nlines", "%HOME% %N", "?", "end. "}) {
    Make("files\\" + NameFromHost(name));
    LoadPanelPath(kLeft, {.path = At("files")});
    Panel(kLeft).rows.SetCursor(Panel(kLeft).List().FindItemExact(NameFromHost(name)));
    const std::string wanted =
        "[-x][" + std::string(name[0] == '-' ? "./" : "") + name + "][" + HostAt("files") + "/" + name + "]";
    EXPECT_EQ(ArgumentsOf("%N %P%N"), wanted);
    host->Answer(kOk);
    EXPECT_EQ(ArgumentsOf("?%N %P%N"), wanted);
  }
}

TEST_F(UserMenus, ListsTheSelectionAndLeavesNoFileBehind) {
  for (const char* name : {"files\\sub\\x", "files\\a b"}) Make(name);
  LoadPanelPath(kLeft, {.path = At("files")});
  Panel(kLeft).SetAll(true);
  const std::string shown = ArgumentsOf("%L");
  std::string list;
  ASSERT_EQ(ReadContents(ProgramPath(shown.substr(5, shown.size() - 6)), list), 0) << shown;
  EXPECT_EQ(list, HostAt("files\\sub") + "/\n" + HostAt("files\\a b") + "\n");

  host->Answer(kCancel);
  RunBarEntry({.cmd = "true", .param = "?%F"});
  EXPECT_NE(ReadContents(host->Questions().back().buttons, list), 0);
}

TEST_F(UserMenus, ABareNameIsNoProgramOfThePanel) {
  ASSERT_EQ(SetMode(Make("files\\planted", "#!/bin/sh\n"), 0755), 0);
  Make("files\\planted.exe", "MZ");
  const std::string wine = Make("wine", "#!/bin/sh\n");
  ASSERT_EQ(SetMode(wine, 0755), 0);
  ASSERT_EQ(FileTypes().Set(".exe\\shell\\open\\command", {}, "\"" + wine + "\" \"%1\""), 0);
  LoadPanelPath(kLeft, {.path = At("files")});
  ASSERT_EQ(MakeLink("planted.exe", At("files\\notes")), 0);
  for (const char* name : {"planted", "planted.exe", "notes"}) {
    host->Answer(kOk).Answer(kOk);
    RunBarEntry({.cmd = name});
    EXPECT_EQ(host->AnswersLeft(), 1) << name << " was not found";
    EXPECT_FALSE(ExecuteCommandLine(name));
    EXPECT_EQ(host->AnswersLeft(), 0) << name;
    EXPECT_EQ(EntryForCommandLine(kLeft, name, false, ""), std::string("./") + name) << "which is needed";
  }
}

}  // namespace
