#include "panels/quick_search.h"

#include <gtest/gtest.h>

namespace {

void Fill(PanelState& panel, const std::vector<const char*>& names) {
  std::vector<FileData> entries;
  for (const char* name : names) entries.push_back({.Name = name});
  tfilecollection list(ListOrder{kSortUnsorted});
  list.InsertAll(std::move(entries));
  panel.SetList(std::move(list));
  panel.rows.SetWindow(200, 20 * panel.rows.RowHeight(), 15);
}

std::string Typed(PanelState& panel, const std::vector<const char*>& keys) {
  QuickSearch search(panel);
  for (const char* key : keys) search.Type(key, search.Text().size());
  return search.Text() + " " + panel.List()[panel.rows.Cursor()].Name;
}

TEST(QuickSearch, TypingGoesToTheFirstNameThatBeginsSo) {
  struct {
    std::vector<const char*> keys;
    const char* found;
  } cases[] = {
      {{"r"}, "r Readme.txt"},
      {{"r", "E", "p"}, "rEp report"},
      {{"r", "x"}, "r Readme.txt"},            // nobody matches: not taken
      {{"r", "r"}, "r report"},                // the same letter again: the next one
      {{"r", "r", "r", "r"}, "r Readme.txt"},  // and around
      {{"r", ".", "t"}, "r.t Readme.txt"},     // any letters before the dot
      {{"ä"}, "ä Ärger"},
      {{"ö", "l"}, "öl O\u0308lfarbe"},  // a letter and its accent apart
      {{"s"}, "s sub\\sample"},          // by its last part
  };
  for (auto& c : cases) {
    PanelState panel;
    Fill(panel, {"alpha", "Readme.txt", "report", "Rust.c", "Ärger", "O\u0308lfarbe", "sub\\sample"});
    EXPECT_EQ(Typed(panel, c.keys), c.found);
    for (const FileItemPtr& item : panel.List()) EXPECT_EQ(item->Marks, 0);
  }
}

TEST(QuickSearch, StepsInBothDirectionsAndWraps) {
  PanelState panel;
  Fill(panel, {"a1", "b", "a2", "a3"});
  QuickSearch search(panel);
  search.Type("a", 0);
  search.Previous();
  EXPECT_EQ(panel.rows.Cursor(), 3);
  search.Next();
  EXPECT_EQ(panel.rows.Cursor(), 0);
  search.Next();
  EXPECT_EQ(panel.rows.Cursor(), 2);
  EXPECT_EQ(panel.List()[2].Marks, mark::kQuickSearch);
  EXPECT_EQ(panel.List()[0].Marks, 0);
}

TEST(QuickSearch, AMatchStandsFourRowsAboveTheBottom) {
  PanelState panel;
  std::vector<std::string> names(100, "a");
  names[50] = "x";
  std::vector<const char*> pointers;
  for (const std::string& name : names) pointers.push_back(name.c_str());
  Fill(panel, pointers);
  panel.rows.SetTop(10);
  panel.rows.SetCursorPartly(12);
  QuickSearch search(panel);
  search.Type("x", 0);
  EXPECT_EQ(panel.rows.Cursor(), 50);
  EXPECT_EQ(panel.rows.Top(), 34);
}

}  // namespace
