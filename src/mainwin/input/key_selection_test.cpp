#include "mainwin/input/key_selection.h"

#include <gtest/gtest.h>

TEST(KeySelection, SelectsLinesPagesAndToTheEnds) {
  PanelState panel;
  tfilecollection list;
  std::vector<FileData> entries = {{.Name = "..", .Attr = attr::kFolder}};
  for (int i = 1; i < 20; ++i) entries.push_back({.Name = std::string(1, static_cast<char>('a' + i - 1))});
  list.InsertAll(std::move(entries));
  panel.rows.SetRowHeight(10);
  panel.rows.SetWindow(100, 70, 0);  // seven rows
  panel.SetList(std::move(list));
  KeySelection keys;
  const auto shown = [&] {
    std::string names;
    for (const std::string& name : panel.SelectedNames()) names += name;
    return names + " " + std::to_string(panel.rows.Cursor());
  };
  keys.Line(panel, 1);
  keys.Line(panel, 1);
  EXPECT_EQ(shown(), "a 2") << "the parent is never selected, but begins the run";
  keys.KeyReleased();
  panel.rows.SetCursor(1);
  keys.Line(panel, 1);
  keys.Line(panel, 1);
  EXPECT_EQ(shown(), " 3") << "turned around once, then the same for all";
  keys.KeyReleased();
  keys.Page(panel, 1);
  EXPECT_EQ(shown(), "cdefg 8");
  keys.KeyReleased();
  keys.Page(panel, -1);
  EXPECT_EQ(shown(), "cdefgh 3");
  keys.KeyReleased();
  keys.ToEnd(panel, -1);
  EXPECT_EQ(shown(), "defgh 0");
  keys.KeyReleased();
  panel.rows.SetWindow(100, 10, 0);  // one row
  panel.rows.SetCursor(18);
  keys.Page(panel, 1);
  EXPECT_EQ(shown(), "defghr 19");
}
