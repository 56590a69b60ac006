#include "fileops/job/panel_entries.h"

#include <gtest/gtest.h>

namespace {

class PanelEntriesTest : public testing::Test {
 protected:
  void Fill(const std::vector<std::string>& names, PanelState& panel) {
    std::vector<FileData> entries;
    for (const std::string& name : names)
      entries.push_back({.Name = name, .Attr = name == ".." ? attr::kFolder : std::uint8_t{}});
    tfilecollection list(ListOrder{kSortUnsorted});
    list.InsertAll(std::move(entries));
    panel.SetList(std::move(list));
    panel.rows.SetWindow(400, 400, 10);
  }
  void Select(std::initializer_list<int> rows) {
    for (const int row : rows) panel.Set(row, row, true);
  }
  std::vector<std::string> Names(const PanelEntries& taken) {
    std::vector<std::string> names;
    for (std::size_t i = 0; i < taken.entries.size(); ++i) names.push_back(taken.PathOf(i));
    return names;
  }
  PanelState panel;
};

using Texts = std::vector<std::string>;

TEST_F(PanelEntriesTest, AreTheSelectedOnesOrThatUnderTheCursor) {
  panel.SetPath({.path = "c:\\dir"});
  Fill({"..", "a", "b", "c"}, panel);
  EXPECT_TRUE(TakeEntries(panel).entries.empty()) << "the cursor stands on ..";
  panel.rows.SetCursor(2);
  EXPECT_EQ(Names(TakeEntries(panel)), Texts{"c:\\dir\\b"});
  Select({1, 3});
  EXPECT_EQ(Names(TakeEntries(panel)), (Texts{"c:\\dir\\a", "c:\\dir\\c"}));

  Fill({".\\.", "sub"}, panel);
  panel.rows.SetCursor(0);
  EXPECT_TRUE(TakeEntries(panel).entries.empty()) << "no command works on a whole drive";
  Fill({"d:\\found\\x", "y"}, panel);
  Select({0, 1});
  EXPECT_EQ(Names(TakeEntries(panel)), (Texts{"d:\\found\\x", "c:\\dir\\y"}));
}

TEST_F(PanelEntriesTest, TheCursorFollowsTheWorkAndReturnsToWhatIsLeft) {
  panel.SetPath({.path = "c:\\dir"});
  Fill({"..", "a", "b", "c", "d"}, panel);
  panel.rows.SetCursor(1);
  Select({1, 2, 4});
  const PanelEntries taken = TakeEntries(panel);
  PanelFollower follower(panel, taken);
  EntryStates notes(taken.entries.size());
  notes.Set(0, EntryStates::Done);
  notes.Set(1, EntryStates::Running);
  follower.Follow(notes);
  EXPECT_EQ(panel.rows.Cursor(), 2);
  EXPECT_EQ(panel.SelectedNames(), (Texts{"b", "d"}));

  Fill({"..", "0", "a", "b", "c", "d"}, panel);  // read again meanwhile
  Select({3, 5});
  notes.Set(1, EntryStates::Done);
  notes.Set(2, EntryStates::Skipped);
  follower.Follow(notes);
  EXPECT_EQ(panel.SelectedNames(), Texts{"d"}) << "what was skipped stays selected";
  follower.LeaveGone(notes);
  EXPECT_EQ(panel.CursorItem()->Name, "c");
}

TEST_F(PanelEntriesTest, TheCursorStaysWhenAllIsDoneAtOnce) {
  Fill({"..", "a", "b", "c"}, panel);
  Select({1, 2});
  panel.rows.SetCursor(3);
  const PanelEntries taken = TakeEntries(panel);
  PanelFollower follower(panel, taken);
  EntryStates notes(taken.entries.size());
  for (const std::size_t entry : {0, 1}) notes.Set(entry, EntryStates::Done);
  follower.Follow(notes);
  EXPECT_EQ(panel.SelectedCount(), 0);
  EXPECT_EQ(panel.rows.Cursor(), 3);
}

TEST_F(PanelEntriesTest, ThePanelMayShrinkBeforeTheWorkBegins) {
  Fill({"..", "a", "b", "c", "d"}, panel);
  Select({2, 4});
  const PanelEntries taken = TakeEntries(panel);
  Fill({"..", "b", "d"}, panel);
  Select({1, 2});
  PanelFollower follower(panel, taken);
  EntryStates notes(taken.entries.size());
  notes.Set(0, EntryStates::Done);
  follower.Follow(notes);
  EXPECT_EQ(panel.SelectedNames(), Texts{"d"});
}

TEST_F(PanelEntriesTest, SearchResultsLoseWhatIsGone) {
  panel.listKind = PanelListKind::SearchResults;
  Fill({"c:\\x\\a", "c:\\x\\b", "c:\\y\\a", "c:\\y\\b"}, panel);
  panel.List()[3].Flags = flag::kGroupEnd;
  Select({1, 3});
  panel.rows.SetCursor(3);
  const PanelEntries taken = TakeEntries(panel);
  EntryStates notes(2);
  notes.Set(0, EntryStates::Done);
  notes.Set(1, EntryStates::Done);
  RemoveGone(panel, taken, notes);
  ASSERT_EQ(panel.List().Count(), 2);
  EXPECT_EQ(panel.List()[1].Name, "c:\\y\\a");
  EXPECT_TRUE(panel.List()[1].Flags & flag::kGroupEnd);
  EXPECT_EQ(panel.rows.Cursor(), 1);
}

}  // namespace
