#include "panels/model/panel_state.h"

#include <gtest/gtest.h>

namespace {

FileData FileOf(const char* name, std::int64_t size = 1) {
  return {.Name = name, .Size = size};
}
FileData Folder(const char* name) {
  return {.Name = name, .Attr = attr::kFolder};
}

class PanelStateTest : public testing::Test {
 protected:
  void Show(std::vector<FileData> entries) {
    tfilecollection list(panel.Order());
    list.InsertAll(std::move(entries));
    panel.SetList(std::move(list));
  }
  std::string Selected() {
    std::string names;
    for (const std::string& name : panel.SelectedNames()) names += name + " ";
    return names;
  }
  PanelState panel;
};

}  // namespace

TEST_F(PanelStateTest, KeepsTotalsOfTheSelection) {
  Show({Folder(".."), Folder("sub"), FileOf("a", 10), FileOf("b", 20), FileOf("c", kSizeUnknown)});
  panel.SetAll(true);
  EXPECT_EQ(Selected(), "sub a b c ");
  EXPECT_EQ(panel.SelectedCount(), 4);
  EXPECT_EQ(panel.Selected().files, 3);
  EXPECT_EQ(panel.Selected().size, 30);
  panel.SetItemSize(1, 500);
  EXPECT_EQ(panel.Selected().size, 530);
  EXPECT_EQ(panel.List().SizeSum(), 530);
  panel.Set(3, 2, false);
  EXPECT_EQ(Selected(), "sub c ");
  EXPECT_EQ(panel.Selected().size, 500);
  panel.ShowOnlySelected();
  EXPECT_EQ(panel.List().Count(), 3);
  EXPECT_EQ(panel.Selected().size, 500);
  EXPECT_EQ(panel.listing, Listing::Changed);
}

TEST_F(PanelStateTest, SortsAroundCursorAndSelection) {
  Show({Folder(".."), FileOf("a", 30), FileOf("b", 20), FileOf("c", 10)});
  panel.rows.SetCursor(3);
  panel.Set(1, 1, true);
  panel.sortType = kSortSize;
  panel.Resort();
  EXPECT_EQ(panel.CursorItem()->Name, "c");
  EXPECT_EQ(panel.rows.Cursor(), 1);
  EXPECT_EQ(Selected(), "a ");
}

TEST_F(PanelStateTest, HandsOverWhatAnOperationWorksOn) {
  Show({Folder(".."), FileOf("sub\\a"), {.Name = "sub\\b", .Flags = flag::kLink, .Attr = attr::kFolder}});
  EXPECT_TRUE(panel.PrepareSelection().empty());  // the cursor stands on ".."
  panel.rows.SetCursor(2);
  EXPECT_EQ(panel.PrepareSelection(), std::vector{2});
  EXPECT_EQ(panel.SelectedCount(), 0);

  panel.SetAll(true);
  EXPECT_EQ(panel.PrepareSelection(), (std::vector{1, 2}));

  panel.SetAll(false);
  panel.RestoreRememberedSelection();
  EXPECT_EQ(panel.SelectedCount(), 2);
}

TEST_F(PanelStateTest, SelectsExactlyTheNamesItRemembers) {
  Show({FileOf("README"), FileOf("readme"), FileOf("x"), FileOf("y")});
  panel.SelectNames({"readme", "X", "gone"});
  EXPECT_EQ(Selected(), "readme x ");
  panel.SelectNames({"y", "README"});
  EXPECT_EQ(Selected(), "README y ");
}

TEST_F(PanelStateTest, FindsItsPlaceInAnotherList) {
  std::vector<FileData> files;
  for (int i = 10; i < 99; i++) files.push_back(FileOf(std::to_string(i).c_str()));
  panel.rows.SetWindow(100, 16 * 10, 0);
  Show(files);
  panel.rows.SetTop(20);
  panel.rows.SetCursor(25);
  PanelPosition position = panel.SavePanelPosition();
  struct {
    std::vector<std::string> gone;
    int top, cursor;
  } cases[] = {
      {{}, 20, 25}, {{"11", "12"}, 18, 23}, {{"35"}, 20, 25}, {{"30"}, 19, 24}, {{"30", "35"}, 20, 25}};
  for (auto& c : cases) {
    std::vector<FileData> left = files;
    for (const std::string& gone : c.gone)
      std::erase_if(left, [&](const FileData& file) { return file.Name == gone; });
    Show(left);
    panel.RestorePanelPosition(position);
    EXPECT_EQ(panel.rows.Top(), c.top) << c.gone.size();
    EXPECT_EQ(panel.rows.Cursor(), c.cursor);
  }

  Show(files);
  panel.rows.SetCursor(25);
  panel.rows.SetTop(60);
  position = panel.SavePanelPosition();
  Show(files);
  panel.RestorePanelPosition(position);
  EXPECT_EQ(panel.rows.Top(), 60) << "the user had scrolled away from the cursor";
  EXPECT_EQ(panel.rows.Cursor(), 25);
}
