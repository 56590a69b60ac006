#include "mainwin/layout.h"

#include <algorithm>

#include "commands/command_ids.h"
#include "foundation/mul_div.h"
#include "foundation/settings.h"

namespace {

constexpr int kDivider = 3;
constexpr int kGap = 2;  // around the rows below the panels

// One row of cells from left to right that fill the width.
Rect Cell(int width, int count, int index, int top, int height) {
  const int cell = width / count, left = cell * index;
  return {left + 1, top, (index == count - 1 ? width - left : cell) - 2, height};
}

void ArrangeBottom(const FrameParts& parts, Frame& frame) {
  int y = kGap;
  if (parts.commandLine) {
    const int third = parts.width / 3;
    frame.curDir = {0, y, third - kGap, parts.rowHeight};
    frame.commandLine = {third + kGap, y, parts.width - third - kGap - 1, parts.rowHeight};
    y += parts.rowHeight + kGap;
  }
  if (parts.keyButtons) {
    for (int i = 0; i < kKeyButtons; ++i)
      frame.keys[i] = Cell(parts.width, kKeyButtons, i, y, parts.rowHeight);
    y += parts.rowHeight + kGap;
  }
  const int height = parts.commandLine || parts.keyButtons ? y : 0;
  frame.bottom = {0, parts.height - height, parts.width, height};
}

struct Room {
  int start, length;  // of the panels and the divider, along the axis that the divider moves on
};

Room RoomOf(const FrameParts& parts, const Frame& frame) {
  if (!parts.vertical) return {0, parts.width};
  const int top = frame.driveBar.Bottom();
  return {top, frame.bottom.y - top - parts.secondDriveBar};
}

Frame ArrangeBars(const FrameParts& parts) {
  Frame frame;
  const int driveWidth = DriveBarWidth(parts.width, parts.secondDriveBar > 0, parts.vertical);
  frame.buttonBar = {0, 0, parts.width, parts.buttonBar};
  frame.connectionBar = {0, frame.buttonBar.Bottom(), parts.width, parts.connectionBar};
  frame.driveBar = {0, frame.connectionBar.Bottom(), driveWidth, parts.driveBar};
  ArrangeBottom(parts, frame);
  return frame;
}

constexpr LayoutSwitch kSwitches[] = {
    {cm_ShowButtonBar, "ButtonBar", &LayoutSwitches::buttonBar},
    {cm_ShowDriveButtons, "DriveBar1", &LayoutSwitches::driveBar1},
    {cm_ShowTwoDriveButtonBars, "DriveBar2", &LayoutSwitches::driveBar2},
    {cm_FlatDriveButtons, "DriveBarFlat", &LayoutSwitches::driveBarFlat},
    {cm_FlatInterface, "InterfaceFlat", &LayoutSwitches::interfaceFlat},
    {cm_ShowDriveCombobox, "DriveCombo", &LayoutSwitches::driveCombo},
    {cm_ShowDirectoryTabs, "DirectoryTabs", &LayoutSwitches::directoryTabs},
    {cm_ShowCurrentDirectory, "CurDir", &LayoutSwitches::curDir},
    {cm_ShowTabstopHeader, "TabHeader", &LayoutSwitches::tabHeader},
    {cm_ShowStatusBar, "StatusBar", &LayoutSwitches::statusBar},
    {cm_ShowCommandLine, "CmdLine", &LayoutSwitches::cmdLine},
    {cm_ShowFunctionKeyButtons, "KeyButtons", &LayoutSwitches::keyButtons},
    {0, "HistoryHotlistButtons", &LayoutSwitches::historyHotlistButtons},
};

}  // namespace

const LayoutSwitch* LayoutSwitchOf(int command) {
  for (const LayoutSwitch& each : kSwitches)
    if (each.command == command && command != 0) return &each;
  return nullptr;
}

const LayoutSwitch& LayoutSwitchOf(bool LayoutSwitches::*on) {
  return *std::ranges::find(kSwitches, on, &LayoutSwitch::on);
}

LayoutSwitches LoadLayoutSettings() {
  const IniFile file = MainSettings();
  LayoutSwitches switches;
  for (const auto& each : kSwitches)
    switches.*each.on = file.GetInt("Layout", each.key, switches.*each.on) != 0;
  if (CurrentSettings()->restrictInterface & kNoCommandLine) switches.cmdLine = false;
  if (!switches.curDir) switches.historyHotlistButtons = false;
  return switches;
}

int DriveBarWidth(int window, bool two, bool vertical) {
  return two && !vertical ? window / 2 : window;
}

Frame ArrangeFrame(const FrameParts& parts) {
  Frame frame = ArrangeBars(parts);
  const Room room = RoomOf(parts, frame);
  // The whole divider stays inside, so that it can always be taken hold of.
  const int at =
      std::max(std::min(MulDiv(std::max(room.length, 0), parts.perMille, 1000), room.length - 1), 2);
  const int first = at - 2, second = first + kDivider;
  if (parts.vertical) {
    frame.panels[kLeft] = {0, room.start, parts.width, first};
    frame.divider = {0, room.start + first, parts.width, kDivider};
    frame.secondDriveBar = {0, frame.divider.Bottom(), parts.width, parts.secondDriveBar};
    frame.panels[kRight] = {0, frame.secondDriveBar.Bottom(), parts.width, std::max(room.length - second, 0)};
    return frame;
  }
  const int barsHeight = std::max(parts.driveBar, parts.secondDriveBar);
  const int top = frame.driveBar.y + barsHeight, height = std::max(frame.bottom.y - top, 0);
  frame.secondDriveBar = {frame.driveBar.Right(), frame.driveBar.y, parts.width - frame.driveBar.Right(),
                          parts.secondDriveBar};
  frame.panels[kLeft] = {0, top, first, height};
  frame.divider = {first, top, kDivider, height};
  frame.panels[kRight] = {second, top, std::max(parts.width - second, 0), height};
  return frame;
}

std::optional<int> DividerAt(const FrameParts& parts, int pointer, bool snap) {
  const Room room = RoomOf(parts, ArrangeBars(parts));
  if (room.length <= 0) return {};
  const int at = std::clamp(pointer - room.start, 0, room.length);
  const int value = MulDiv(1000, at, room.length);
  if (!snap) return value;
  return value < 125 ? 0 : value < 375 ? 250 : value < 625 ? 500 : value < 825 ? 750 : 1000;
}

namespace {

// Which of them counts, and whether it is measured from the other side.
struct Chosen {
  int Dividers::*which = nullptr;
  bool turned = false;
};

Chosen Choose(const DividerUse& use) {
  if (use.quickViewOf) return {&Dividers::quickView, *use.quickViewOf == kRight};
  if (use.vertical) return {&Dividers::files};
  if (use.comments[0] != use.comments[1]) return {&Dividers::comments, use.comments[0]};
  return use.comments[0] ? Chosen() : Chosen{&Dividers::files};
}

}  // namespace

int SelectDivider(const Dividers& dividers, const DividerUse& use) {
  const auto [which, turned] = Choose(use);
  if (!which) return 500;
  return turned ? 1000 - dividers.*which : dividers.*which;
}

void RememberDivider(Dividers& dividers, const DividerUse& use, int value) {
  if (const auto [which, turned] = Choose(use); which) dividers.*which = turned ? 1000 - value : value;
}
