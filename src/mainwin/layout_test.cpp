#include "mainwin/layout.h"

#include <gtest/gtest.h>

namespace {

constexpr FrameParts kWindow{.width = 1000, .height = 700, .rowHeight = 20};

TEST(Frame, PanelsShareTheRoomBetweenTheBars) {
  FrameParts parts = kWindow;
  parts.buttonBar = 30;
  parts.driveBar = 25;
  Frame frame = ArrangeFrame(parts);
  EXPECT_EQ(frame.panels[kLeft], (Rect{0, 55, 498, frame.bottom.y - 55}));
  EXPECT_EQ(frame.divider, (Rect{498, 55, 3, frame.bottom.y - 55}));
  EXPECT_EQ(frame.panels[kRight], (Rect{501, 55, 499, frame.bottom.y - 55}));
  EXPECT_EQ(frame.bottom.Bottom(), 700);

  parts.vertical = true;
  parts.secondDriveBar = 25;
  frame = ArrangeFrame(parts);
  EXPECT_EQ(frame.driveBar.width, 1000);
  EXPECT_EQ(frame.divider.y, frame.panels[kLeft].Bottom());
  EXPECT_EQ(frame.secondDriveBar, (Rect{0, frame.divider.Bottom(), 1000, 25}));
  EXPECT_EQ(frame.panels[kRight].y, frame.secondDriveBar.Bottom());
  EXPECT_EQ(frame.panels[kRight].Bottom(), frame.bottom.y);
  EXPECT_NEAR(frame.panels[kRight].height, frame.panels[kLeft].height, 2);

  parts = kWindow;
  parts.commandLine = parts.keyButtons = false;
  EXPECT_EQ(ArrangeFrame(parts).panels[kLeft].height, 700);
}

TEST(Frame, TheDividerNeverLeavesTheWindow) {
  for (const bool vertical : {false, true}) {
    for (const int value : {0, 1000}) {
      FrameParts parts = kWindow;
      parts.vertical = vertical;
      parts.perMille = value;
      const Frame frame = ArrangeFrame(parts);
      EXPECT_GE(frame.divider.x, 0);
      EXPECT_LE(frame.divider.Right(), 1000);
      EXPECT_LE(frame.divider.Bottom(), frame.bottom.y);
      EXPECT_GE(frame.panels[kRight].width, 0);
      EXPECT_GE(frame.panels[kRight].height, 0);
    }
  }
}

TEST(Frame, TheDividerFollowsThePointer) {
  const struct {
    int pointer, value, snapped;
  } cases[] = {{-5, 0, 0},      {124, 124, 0},   {374, 374, 250},  {620, 620, 500},
               {630, 630, 750}, {824, 824, 750}, {830, 830, 1000}, {2000, 1000, 1000}};
  for (const auto& each : cases) {
    EXPECT_EQ(DividerAt(kWindow, each.pointer, false), each.value);
    EXPECT_EQ(DividerAt(kWindow, each.pointer, true), each.snapped) << each.pointer;
  }
  FrameParts low = kWindow;
  low.vertical = true;
  low.height = 30;
  EXPECT_EQ(DividerAt(low, 10, false), std::nullopt);
}

TEST(Frame, EachUseOfTheWindowHasItsDivider) {
  const Dividers dividers{.files = 400, .quickView = 300, .comments = 600};
  const struct {
    DividerUse use;
    int value;
  } cases[] = {
      {{}, 400},
      {{.quickViewOf = kLeft}, 300},
      {{.quickViewOf = kRight, .vertical = true}, 700},
      {{.comments = {true, true}}, 500},
      {{.comments = {false, true}}, 600},
      {{.comments = {true, false}}, 400},
      {{.vertical = true, .comments = {false, true}}, 400},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(SelectDivider(dividers, each.use), each.value);
    Dividers changed = dividers;
    RememberDivider(changed, each.use, 123);
    EXPECT_EQ(SelectDivider(changed, each.use), each.value == 500 ? 500 : 123);
  }
}

}  // namespace
