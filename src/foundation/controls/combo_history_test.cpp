#include "foundation/controls/combo_history.h"

#include "platform/test_support.h"

namespace {
using History = PrivateFolders;
}

TEST_F(History, KeepsTwentyNewestFirst) {
  ComboHistory history;
  for (int i = 0; i < 25; i++) history.Add("entry " + std::to_string(i));
  history.Add("entry 10  ");
  history.Add("\"c:\\a b\"");
  history.Add(" ");
  history.Add("");
  ASSERT_EQ(history.Entries().size(), 20u);
  EXPECT_EQ(history.Entries()[1], "entry 10");
  EXPECT_EQ(history.Entries()[2], "entry 24");

  IniFile file(At("history.ini"));
  ASSERT_EQ(history.Save("Lines", file), 0);
  ComboHistory read;
  read.Load("Lines", file);
  EXPECT_EQ(read.Entries(), history.Entries()) << "quotes and all";
  ASSERT_EQ(file.Set("Lines", "3", ""), 0);
  read.Clear();
  read.Load("Lines", file);
  EXPECT_EQ(read.Entries().size(), 3u);
}

TEST_F(History, TwoWindowsKeepEachOthersEntries) {
  const IniFile file(At("history.ini"));
  ComboHistory one, two, after;
  for (int i = 0; i < 20; i++) one.Add("old " + std::to_string(i));
  ASSERT_EQ(one.Save("Lines", file), 0);
  for (ComboHistory* window : {&one, &two}) {
    window->Clear();
    window->Load("Lines", file);
  }
  one.Add("one");
  two.Add("old 3");
  two.Add("two");
  for (ComboHistory* window : {&one, &two, &one}) ASSERT_EQ(window->Save("Lines", file), 0);
  after.Load("Lines", file);
  EXPECT_EQ(after.Entries().size(), 20u);
  EXPECT_EQ(after.Entries()[0], "two");
  EXPECT_EQ(after.Entries()[1], "one");
  EXPECT_EQ(after.Entries()[2], "old 19");
  one.Add("old 19");
  ASSERT_EQ(one.Save("Lines", file), 0);
  after.Clear();
  after.Load("Lines", file);
  EXPECT_EQ(after.Entries()[0], "old 19");
}
