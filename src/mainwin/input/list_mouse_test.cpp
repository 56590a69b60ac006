#include "mainwin/input/list_mouse.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "panels/test_support.h"

namespace {

constexpr int kRowHeight = 20, kRows = 10;

// A left panel with the rows "..", a, b, c, ... and a list that shows ten of them.
class ListMouseTest : public PanelFolders {
 protected:
  void SetUp() override {
    Panel(kLeft).rows.SetRowHeight(kRowHeight);
    Panel(kLeft).rows.SetWindow(200, kRows * kRowHeight, 10);
    Fill("abcdef");
  }
  void Fill(const std::string& names) {
    std::vector<FileData> entries = {{.Name = "..", .Attr = attr::kFolder}};
    for (const char name : names) entries.push_back({.Name = std::string(1, name)});
    tfilecollection list(Panel(kLeft).Order());
    list.InsertAll(std::move(entries));
    Panel(kLeft).SetList(std::move(list));
    Panel(kLeft).rows.SetCursor(0);
    Panel(kLeft).lastCursor = 0;
  }
  void SelectByRightButton(bool on) {
    Settings settings;
    settings.useRightButton = on;
    SetSettingsForTests(settings);
  }
  ListPointer At(int row, const char* held = "") {
    const std::string keys = held;
    return {.x = 100,
            .y = row * kRowHeight + 5,
            .held = {.shift = keys.find('S') != keys.npos, .ctrl = keys.find('C') != keys.npos},
            .time = now};
  }
  MouseDo Click(int row, const char* held = "", MouseButton button = MouseButton::Left) {
    mouse.Press(button, At(row, held));
    now += 50;
    return mouse.Release(button, At(row, held));
  }
  std::string Selected() {
    std::string names;
    for (const std::string& name : Panel(kLeft).SelectedNames()) names += name;
    return names + " " + std::to_string(Panel(kLeft).rows.Cursor());
  }
  ListMouse mouse;
  std::int64_t now = 10'000;
};

}  // namespace

TEST_F(ListMouseTest, SelectsInTheWayOfTheRightButton) {
  SelectByRightButton(true);
  Click(2);
  EXPECT_EQ(Selected(), " 2");
  Click(4, "S");
  EXPECT_EQ(Selected(), "bcd 4");
  Click(6, "C");
  EXPECT_EQ(Selected(), "bcdf 6");
  Click(6, "C");
  EXPECT_EQ(Selected(), "bcd 6");
  Click(1);
  EXPECT_EQ(Selected(), "bcd 1");
  Click(3, "", MouseButton::Right);
  EXPECT_EQ(Selected(), "bd 3");
}

TEST_F(ListMouseTest, SelectsInTheWayOfTheLeftButton) {
  SelectByRightButton(false);
  Click(1);
  EXPECT_EQ(Selected(), " 1") << "a plain click selects nothing";
  Click(3, "C");
  EXPECT_EQ(Selected(), "ac 3") << "the entry that was the cursor is taken along";
  mouse.Press(MouseButton::Left, At(1));
  EXPECT_EQ(Selected(), "ac 1") << "both may be dragged";
  mouse.Release(MouseButton::Left, At(1));
  EXPECT_EQ(Selected(), "a 1");
  Click(5, "S");
  EXPECT_EQ(Selected(), "abcde 5");
}

TEST_F(ListMouseTest, DragsAfterDistanceAndTime) {
  mouse.Press(MouseButton::Left, At(2));
  now += 200;
  ListPointer near = At(2);
  near.x += 3;
  EXPECT_EQ(mouse.Move(near, true), MouseDo::Nothing);
  EXPECT_EQ(mouse.Move(At(3), true), MouseDo::Drag);
  mouse.DragEnded();
  mouse.Press(MouseButton::Left, At(2));
  EXPECT_EQ(mouse.Move(At(4), true), MouseDo::Nothing) << "too soon";
  mouse.Release(MouseButton::Left, At(4));
  EXPECT_EQ(mouse.Move(At(6), false), MouseDo::Nothing);
}

TEST_F(ListMouseTest, RenamesAfterASlowSecondClick) {
  Click(2);
  EXPECT_EQ(mouse.Wait(now), -1);
  now += 1000;
  Click(2);
  EXPECT_EQ(mouse.Wait(now), 500);
  EXPECT_EQ(mouse.Tick(now + 499), MouseDo::Nothing);
  EXPECT_EQ(mouse.Tick(now + 500), MouseDo::Rename);
  Click(2);
  mouse.Press(MouseButton::Left, At(2));
  EXPECT_EQ(mouse.DoubleClick(At(2)), MouseDo::Open);
  EXPECT_EQ(mouse.Wait(now), -1);
  EXPECT_EQ(mouse.DoubleClick(At(9)), MouseDo::Nothing) << "below the last entry";
}

TEST_F(ListMouseTest, OpensWithASingleClickWhereTheUserWantsIt) {
  Settings settings;
  settings.singleClickStart = true;
  SetSettingsForTests(settings);
  const auto again = [&] {
    const MouseDo pressed = mouse.DoubleClick(At(2));
    EXPECT_EQ(mouse.Release(MouseButton::Left, At(2)), MouseDo::Nothing);
    return pressed;
  };
  EXPECT_EQ(Click(2), MouseDo::Open);
  EXPECT_EQ(again(), MouseDo::Nothing) << "a double click opens once";
  mouse.ClickIsUsed(now += 1000);
  EXPECT_EQ(Click(2), MouseDo::Nothing) << "the click only went to this panel";
  EXPECT_EQ(again(), MouseDo::Open);
  now += 1000;
  EXPECT_EQ(Click(2), MouseDo::Open);
}

TEST_F(ListMouseTest, OpensTheMenuWithTheHeldRightButton) {
  SelectByRightButton(true);
  const auto hold = [&](int row) {
    mouse.Press(MouseButton::Right, At(row));
    EXPECT_EQ(mouse.Wait(now), 500);
    EXPECT_EQ(mouse.Tick(now + 500), MouseDo::Menu);
    mouse.Release(MouseButton::Right, At(row));
  };
  hold(2);
  EXPECT_EQ(Selected(), " 2") << "it is about the cursor";
  Click(1, "", MouseButton::Right);
  hold(1);
  EXPECT_EQ(Selected(), "a 1") << "it is about the selection";
  hold(2);
  EXPECT_EQ(Selected(), "ab 2") << "it is about both";

  mouse.Press(MouseButton::Right, At(3));
  mouse.Move(At(5), true);
  EXPECT_EQ(mouse.Wait(now), -1) << "it selects instead";
  EXPECT_EQ(Selected(), "abcde 5");
  mouse.Release(MouseButton::Right, At(5));

  SelectByRightButton(false);
  Click(1, "", MouseButton::Right);
  EXPECT_EQ(mouse.Tick(now + 50), MouseDo::Menu);
}

TEST_F(ListMouseTest, ScrollsWhileSelectingOutside) {
  SelectByRightButton(true);
  Fill("abcdefghijklmnopqrstuvwxyz");
  mouse.Press(MouseButton::Right, At(8));
  mouse.Move(At(10), true);
  EXPECT_EQ(Panel(kLeft).rows.Top(), 1);
  for (int i = 0; i < 50; ++i) mouse.Tick(now += 80);
  EXPECT_EQ(Panel(kLeft).rows.Cursor(), 26);
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 19);
  EXPECT_EQ(mouse.Wait(now), -1) << "the end is reached";
  mouse.Release(MouseButton::Right, At(10));
}
