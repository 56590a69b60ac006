#include "mainwin/input/letter_search.h"

#include <gtest/gtest.h>

TEST(LetterSearch, GoesToNamesAndStepsThroughThem) {
  PanelState panel;
  tfilecollection list;
  std::vector<FileData> entries;
  for (const char* name : {"..", "Alpha", "beta", "alto", "sub\\Ärger", "Älter"})
    entries.push_back({.Name = name});
  list.InsertAll(std::move(entries));
  panel.SetList(std::move(list));
  LetterSearch search;
  const struct {
    const char* typed;
    int after;  // milliseconds
    int cursor;
  } cases[] = {
      {"a", 0, 1},    {"a", 100, 3}, {"a", 100, 1},  // the same letter steps
      {"b", 2000, 2}, {"x", 100, 2}, {"E", 100, 2},  // what nothing begins with is not taken
      {"ä", 2000, 4}, {"l", 100, 5}, {"a", 2000, 1}, {"l", 100, 1}, {"T", 100, 3},
  };
  std::int64_t now = 5000;
  for (const auto& c : cases) {
    search.Type(panel, c.typed, now += c.after);
    EXPECT_EQ(panel.rows.Cursor(), c.cursor) << c.typed;
  }
}
