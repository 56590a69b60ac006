#include "mainwin/input/key_table.h"

#include <gtest/gtest.h>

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
      {"", 116, kList, {KeyDo::Command, 905}},
      {"CS", 116, kList, {KeyDo::Command, 905}},
      {"CS", 117, kList, {KeyDo::Command, 905}},
      {"C", 116, kList, {KeyDo::Command, 324}},
      {"A", 115, kList, {KeyDo::Command, 24340}},
      {"AS", 115, kList, {KeyDo::Command, 904}},
      {"", 8, kList, {KeyDo::Command, 2002}},
      {"", 8, kLine, {}},
      {"", 46, kLine, {}},
      {"", 46, kDrives, {KeyDo::Command, 908}},
      {"C", 'A', kList, {KeyDo::Command, 523}},
      {"C", 'A', kLine, {}},
      {"C", 'C', kLine, {}},
      {"S", 38, kList, {KeyDo::SelectLine, 0, -1}},
      {"", 38, kLine, {KeyDo::LeaveCommandLine, 0, -1}},
      {"", 38, kList, {}},
      {"", 37, kList, {KeyDo::FocusCommandLine}},
      {"C", 37, kList, {KeyDo::Command, 2024}},
      {"", 13, kList, {KeyDo::Enter}},
      {"", 13, kDrives, {}},
      {"C", 13, kList, {KeyDo::NameToCommandLine}},
      {"C", 226, kList, {KeyDo::Command, 2001}},
      {"C", 220, kList, {KeyDo::Command, 2001}},
      {"A", 'F', kList, {KeyDo::Swallow}},
      {"CA", 'F', kList, {KeyDo::QuickSearch}},
      {"", 'F', kList, {}},
      {"", 9, kList, {KeyDo::OtherPanel}},
      {"", 9, kLine, {KeyDo::ActivePanel}},
      {"C", 9, kLine, {KeyDo::Command, 3005}},
      {"", 116, FocusIn::Editor, {}},
      {"", 116, FocusIn::QuickView, {}},
      {"C", 'Q', FocusIn::QuickView, {KeyDo::Command, 304}},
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
  EXPECT_EQ(LookUpKey({107}, brief).command, 521);
  EXPECT_EQ(LookUpKey({37}, {.commandLineForbidden = true}).what, KeyDo::Swallow);
  EXPECT_EQ(LookUpKey({'T', Held("C")}, {.folderTabs = false}).command, 2400);
  // Alt+letters: the search takes "x", which else ends the program.
  EXPECT_EQ(LookUpKey({'X', Held("A")}, {}).command, 24340);
  EXPECT_EQ(LookUpKey({'X', Held("A")}, {.altSearch = 1}).what, KeyDo::QuickSearch);
  EXPECT_EQ(LookUpKey({'X', Held("CA")}, {.altSearch = 1}).what, KeyDo::Swallow);
  // The command line runs what it holds wherever the focus is.
  EXPECT_EQ(LookUpKey({13}, {.focus = FocusIn::CommandLine}).what, KeyDo::Pass);
  EXPECT_EQ(LookUpKey({13}, {.focus = FocusIn::CommandLine, .commandLineEmpty = false}).what, KeyDo::Enter);
}

TEST(KeyTable, AsksTheUsersKeysFirst) {
  const ShortcutTable user(kShortcuts, {});
  EXPECT_EQ(LookUpKey({116}, {}, user), (KeyAction{KeyDo::Command, 540, 0, true}));
  EXPECT_EQ(LookUpKey({116, Held("S")}, {}, user).command, 905);
  EXPECT_EQ(user.Find({112, Held("CAS")}), 610);
  EXPECT_EQ(user.Find({107}), 2005) << "a plus in first place is the key itself";
  EXPECT_EQ(user.Find({113}), 640) << "F20 is read as F2";
  EXPECT_EQ(user.Find({45, Held("S")}), 0);
}

TEST(KeyTable, NamesTheKeyOfACommand) {
  const ShortcutTable user(kShortcuts, {});
  const struct {
    int command;
    const char* plain;
    const char* withUser;
  } cases[] = {
      {905, "F5", "Ctrl+Shift+F5"}, {540, "F2", "F5"}, {523, "Ctrl+A", "Ctrl+A"},        {907, "F7", "F7"},
      {24340, "Alt+X", "Alt+X"},    {903, "F3", "F3"}, {2003, "Ctrl+PgDn", "Ctrl+PgDn"}, {521, "Num +", ""},
      {2400, "Ctrl+M", "Ctrl+M"},   {4001, "", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(KeyOfCommand(c.command, {}, {}), c.plain);
    EXPECT_EQ(KeyOfCommand(c.command, user, {}), c.withUser);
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
