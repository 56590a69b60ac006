#include "mainwin/menus/menu_script.h"

#include <gtest/gtest.h>

#include <set>

#include "commands/command_ids.h"
#include "platform/files/contents.h"

namespace {

CommandNames Shipped() {
  CommandNames names = CommandNames::Load();
  EXPECT_FALSE(names.Empty()) << CommandNameFilePath();
  return names;
}

TEST(CommandNames, ReadsEntriesAndFindsCommands) {
  std::string file =
      "; comment=1\r\n\r\ncm_Sample=300;Sample comment\r\n \tcm_Blank =301\r\ncm_Hex=$21C\r\ncm_Bad=5 ;x\r\n"
      " ;odd=7\r\nno number\r\ncm_Sample=999\r\n";
  CommandNames names(file);
  struct {
    const char* text;
    int number;
  } cases[] = {
      {"", 0},         {"540", 540},   {"$21C", 540},       {"CM_SAMPLE", 300},  {"cm_Blank", -1},
      {"cm_Hex", 540}, {"cm_Bad", -1}, {"notepad.exe", -1}, {"99999999999", -1}, {"-5", -5},
  };
  for (auto& c : cases) EXPECT_EQ(names.NumberOf(c.text), c.number) << c.text;
  EXPECT_EQ(CommandNameLines(file)[0], "cm_Sample (Sample comment)");
  EXPECT_EQ(CommandNameLines(file).size(), 6u);

  std::string many;
  for (int i = 1; i <= 351; ++i) many += "cm_" + std::to_string(i) + "=" + std::to_string(i) + "\n";
  EXPECT_EQ(CommandNames(many).NumberOf("cm_350"), 350);
  EXPECT_EQ(CommandNames(many).NumberOf("cm_351"), -1);
}

TEST(CommandNames, EntriesRunCommandsButNotEachOther) {
  CommandNames names = Shipped();
  EXPECT_EQ(MenuEntryCommand("540", names).command, cm_ReReadPanel);
  EXPECT_EQ(MenuEntryCommand("cm_rereadpanel", names).command, cm_ReReadPanel);
  EXPECT_EQ(MenuEntryCommand("701", names).kind, MenuEntryAction::Nothing);
  EXPECT_EQ(MenuEntryCommand("700", names).kind, MenuEntryAction::RunCommand);
  EXPECT_EQ(MenuEntryCommand("c:\\bin\\edit", names).kind, MenuEntryAction::RunEntry);
}

std::set<int> CommandsOf(const Menu& menu) {
  std::set<int> commands;
  for (auto& item : menu) {
    if (item.kind == MenuItem::Kind::Command) commands.insert(item.command);
    commands.merge(CommandsOf(item.items));
  }
  return commands;
}

TEST(MenuScript, TheBuiltInMenuHasANameForEveryCommand) {
  Menu menu = BuiltInMenu();
  ASSERT_EQ(menu.size(), 12u);
  EXPECT_EQ(menu.front().caption + menu.back().caption, "&Left&Right");
  EXPECT_EQ(menu[9].kind, MenuItem::Kind::StartMenu);
  std::string bytes;
  ASSERT_EQ(ReadContents(CommandNameFilePath(), bytes), 0);
  std::set<int> named;
  CommandNames names = Shipped();
  for (const std::string& line : CommandNameLines(bytes))
    named.insert(names.NumberOf(line.substr(0, line.find(' '))));
  for (int command : CommandsOf(menu)) EXPECT_TRUE(named.count(command)) << command;
  EXPECT_FALSE(named.count(-1));
}

// One line for each item: its depth, caption and command.
std::string Outline(const Menu& menu, int depth = 0) {
  std::string result;
  for (auto& item : menu) {
    result += std::string(depth, '>') + item.caption;
    if (item.kind == MenuItem::Kind::Separator) result += "-";
    if (item.kind == MenuItem::Kind::Command) result += "=" + std::to_string(item.command);
    result += "\n" + Outline(item.items, depth + 1);
  }
  return result;
}

TEST(MenuScript, ReadsEveryKeyword) {
  auto menu = ReadMenuScript(
      "; comment\r\n  popup \"&File, etc\"  \r\nBEGIN\r\n\tMENUITEM \"Quivan\\tF3\",  cm_Test \r\n"
      "MENUITEM SEPARATOR\r\nPOPUP Sub\r\nSTARTMENU\r\nEND\r\nEND_POPUP\r\nHELP_BREAK\r\nPOPUP \"&Help\"\r\n"
      "END_POPUP\r\nPOPUP \"Last\"\r\nEND_POPUP\r\n",
      CommandNames("cm_test=7"), [](const std::string& message) { return ADD_FAILURE() << message, false; });
  ASSERT_TRUE(menu);
  EXPECT_EQ(Outline(*menu), "&File, etc\n>Zarvane\tF3=7\n>-\n>Sub\n>>&Start\n&Help\nLast\n");
  EXPECT_EQ(Outline(*ReadMenuScript("MENUITEM \"x\", 5", {}, {})), "x=5\n&Start\n");
}

TEST(MenuScript, TellsEveryErrorWithItsLine) {
  std::string nested;
  for (int i = 0; i < 11; ++i) nested += "POPUP p\n";
  struct {
    std::string script;
    const char* message;
    bool usable;
  } cases[] = {
      {"\nEND", "Syntax error in line 2 of menu file:\rEND", true},
      {"TITLE x", "Syntax error in line 1 of menu file:\rTITLE x", true},
      {"POPUP", "Syntax error in line 1 of menu file:\rPOPUP", true},
      {"MENUITEM \"Copy\"", "Identifier not found in line 1 of menu file:\r\"Copy\"", true},
      {"MENUITEM \"Copy\", cm_X", "Unknown identifier in line 1 of menu file:\rcm_X", true},
      {"POPUP a\nPOPUP b\nEND\n", "Missing END_POPUP after line 3 of menu file:", false},
      {nested, "Syntax error in line 11 of menu file:\rPOPUP p", false},
  };
  for (auto& c : cases) {
    std::vector<std::string> messages;
    auto menu =
        ReadMenuScript(c.script, {}, [&](const std::string& m) { return messages.push_back(m), true; });
    ASSERT_FALSE(messages.empty()) << c.script;
    EXPECT_EQ(messages[0], c.message);
    EXPECT_EQ(menu.has_value(), c.usable) << c.script;
    EXPECT_FALSE(ReadMenuScript(c.script, {}, [](const std::string&) { return false; }));
  }
  auto menu = ReadMenuScript("MENUITEM \"Copy\", cm_X", {}, [](const std::string&) { return true; });
  EXPECT_FALSE(menu->front().enabled);
}

}  // namespace
