#include "mainwin/input/key_table.h"

#include <gtest/gtest.h>

#include "commands/command_ids.h"
#include "mainwin/config/hotkeys.h"

namespace {

const Pairs kShortcuts = {{"F5", "540"},  {"F5", "903"}, {"CAS+F1", "610"}, {"; old", "540"},
                          {"S+INS", "0"}, {"+", "2005"}, {"F20", "640"}};

Modifiers Held(const char* text) {
  Modifiers held;
  for (; *text; ++text) (*text == 'S' ? held.shift : *text == 'C' ? held.ctrl : held.alt) = true;
  return held;
}

}  // namespace

TEST(KeyTable, GivesEachKeyItsCommand) {
  constexpr FocusIn kList = FocusIn::List, kLine = FocusIn::CommandLine, kDrives = FocusIn::Drives;
  const struct {
    const char* held;
    int key;
    FocusIn focus;
    KeyAction action;
  } cases[] = {
      {"", 116, kList, {KeyDo::Command, cm_Copy}},
      {"CS", 116, kList, {KeyDo::Command, cm_Copy}},
      {"CS", 117, kList, {KeyDo::Command, cm_Copy}},
      {"C", 116, kList, {KeyDo::Command, cm_ActiveByDate}},
      {"A", 115, kList, {KeyDo::Command, cm_Exit}},
      {"AS", 115, kList, {KeyDo::Command, cm_Edit}},
      {"", 8, kList, {KeyDo::Command, cm_ParentDirectory}},
      {"", 8, kLine, {}},
      {"", 46, kLine, {}},
      {"", 46, kDrives, {KeyDo::Command, cm_Delete}},
      {"C", 'A', kList, {KeyDo::Command, cm_SelectAll}},
      {"C", 'A', kLine, {}},
      {"C", 'C', kLine, {}},
      {"S", 38, kList, {KeyDo::SelectLine, 0, -1}},
      {"", 38, kLine, {KeyDo::LeaveCommandLine, 0, -1}},
      {"", 38, kList, {}},
      {"", 37, kList, {KeyDo::FocusCommandLine}},
      {"C", 37, kList, {KeyDo::Command, cm_ShowInLeftPanel}},
      {"", 13, kList, {KeyDo::Enter}},
      {"", 13, kDrives, {}},
      {"C", 13, kList, {KeyDo::NameToCommandLine}},
      {"C", 226, kList, {KeyDo::Command, cm_RootDirectory}},
      {"C", 220, kList, {KeyDo::Command, cm_RootDirectory}},
      {"A", 'F', kList, {KeyDo::Swallow}},
      {"CA", 'F', kList, {KeyDo::QuickSearch}},
      {"", 'F', kList, {}},
      {"", 9, kList, {KeyDo::OtherPanel}},
      {"", 9, kLine, {KeyDo::ActivePanel}},
      {"C", 9, kLine, {KeyDo::Command, cm_NextTab}},
      {"", 116, FocusIn::Editor, {}},
      {"", 116, FocusIn::QuickView, {}},
      {"C", 'Q', FocusIn::QuickView, {KeyDo::Command, cm_ActiveQuickView}},
      {"", 27, FocusIn::MenuBar, {}},
      {"", 116, FocusIn::MenuBar, {KeyDo::Command, cm_Copy}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(LookUpKey({c.key, Held(c.held)}, {.focus = c.focus}), c.action) << c.held << "+" << c.key;
}

TEST(KeyTable, FollowsViewAndSettings) {
  const KeyContext brief{.view = PanelView::Brief}, tree{.view = PanelView::Tree};
  EXPECT_EQ(LookUpKey({37}, brief).what, KeyDo::Pass);
  EXPECT_EQ(LookUpKey({37, Held("S")}, brief).what, KeyDo::FocusCommandLine);
  EXPECT_EQ(LookUpKey({39}, tree).what, KeyDo::TreeExpand);
  EXPECT_EQ(LookUpKey({107}, tree).what, KeyDo::TreeExpand);
  EXPECT_EQ(LookUpKey({107}, brief).command, cm_ExpandSelection);
  EXPECT_EQ(LookUpKey({37}, {.commandLineForbidden = true}).what, KeyDo::Swallow);
  EXPECT_EQ(LookUpKey({'T', Held("C")}, {.folderTabs = false}).command, cm_MultiRename);
  // Alt+letters: the search takes "x", which else ends the program.
  EXPECT_EQ(LookUpKey({'X', Held("A")}, {}).command, cm_Exit);
  EXPECT_EQ(LookUpKey({'X', Held("A")}, {.altSearch = kSearchByAlt}).what, KeyDo::QuickSearch);
  EXPECT_EQ(LookUpKey({'X', Held("CA")}, {.altSearch = kSearchByAlt}).what, KeyDo::Swallow);
  // A letter of the user's layout, on whatever key.
  for (const int key : {0, 219, static_cast<int>('A')})
    EXPECT_EQ(LookUpKey({key, Held("CA")}, {.typesLetter = true}).what, KeyDo::QuickSearch) << key;
  // The command line runs what it holds wherever the focus is.
  EXPECT_EQ(LookUpKey({13}, {.focus = FocusIn::CommandLine}).what, KeyDo::Pass);
  EXPECT_EQ(LookUpKey({13}, {.focus = FocusIn::CommandLine, .commandLineEmpty = false}).what, KeyDo::Enter);
  EXPECT_EQ(LookUpKey({13}, {.focus = FocusIn::MenuBar, .commandLineEmpty = false}).what, KeyDo::Pass);
}

TEST(KeyTable, AsksTheUsersKeysFirst) {
  const ShortcutTable user(kShortcuts, {});
  EXPECT_EQ(LookUpKey({116}, {}, user), (KeyAction{KeyDo::Command, cm_ReReadPanel, 0, true}));
  EXPECT_EQ(LookUpKey({116, Held("S")}, {}, user).command, cm_Copy);
  EXPECT_EQ(user.Find({112, Held("CAS")}), cm_HelpContents);
  EXPECT_EQ(user.Find({107}), cm_CommandLineNext) << "a plus in first place is the key itself";
  EXPECT_EQ(user.Find({113}), cm_WebSite) << "F20 is read as F2";
  EXPECT_EQ(user.Find({45, Held("S")}), 0);
}

TEST(KeyTable, AMistypedLineTakesNoOtherKey) {
  const Pairs lines = {{"Q+F3", "540"}, {"F4", "cm_Nothing"}, {"; old", "x"},
                       {"C+F5", "540"}, {"C+F6", ""},         {"A+F12", "99999"}};
  EXPECT_EQ(ShortcutTable(lines, {}).All().size(), 2u);
  EXPECT_EQ(config::FaultyHotkeys(lines, {}),
            (std::vector<std::string>{"Q+F3=540", "F4=cm_Nothing", "A+F12=99999"}));
}

TEST(KeyTable, NamesTheKeyOfACommand) {
  const ShortcutTable user(kShortcuts, {});
  const struct {
    int command;
    const char* plain;
    const char* withUser;
  } cases[] = {
      {cm_Copy, "F5", "Ctrl+Shift+F5"},
      {cm_ReReadPanel, "F2", "F5"},
      {cm_SelectAll, "Ctrl+A", "Ctrl+A"},
      {cm_NewDirectory, "F7", "F7"},
      {cm_Exit, "Alt+F4", "Alt+F4"},
      {cm_Delete, "F8", "F8"},
      {cm_Rename, "Shift+F6", "Shift+F6"},
      {cm_PackFiles, "Alt+F5", "Alt+F5"},
      {cm_CopyInPanel, "Shift+F5", "Shift+F5"},
      {cm_CreateShortcut, "Ctrl+Shift+F5", "Ctrl+Shift+F5"},
      {cm_UnpackFiles, "Alt+F9", "Alt+F9"},
      {cm_TestArchives, "Alt+Shift+F9", "Alt+Shift+F9"},
      {cm_CopyToClipboard, "Ctrl+C", "Ctrl+C"},
      {cm_View, "F3", "F3"},
      {cm_OpenAsDirectory, "Ctrl+PgDn", "Ctrl+PgDn"},
      {cm_ExpandSelection, "Num +", ""},
      {cm_MultiRename, "Ctrl+M", "Ctrl+M"},
      {cm_FocusLeft, "", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(KeysOfCommands({}, {})[c.command], c.plain);
    EXPECT_EQ(KeysOfCommands(user, {})[c.command], c.withUser);
  }
}

TEST(KeyTable, SendsTypedTextWhereTheUserWantsIt) {
  const TypedTo allowed[] = {TypedTo::CommandLine, TypedTo::CommandLine, TypedTo::LetterSearch,
                             TypedTo::SearchWindow, TypedTo::CommandLine};
  const TypedTo forbidden[] = {TypedTo::LetterSearch, TypedTo::LetterSearch, TypedTo::LetterSearch,
                               TypedTo::SearchWindow, TypedTo::Nowhere};
  for (int setting = 0; setting <= 4; ++setting) {
    EXPECT_EQ(WhereTextGoes({.altSearch = setting}), allowed[setting]) << setting;
    EXPECT_EQ(WhereTextGoes({.altSearch = setting, .commandLineForbidden = true}), forbidden[setting])
        << setting;
  }
}
