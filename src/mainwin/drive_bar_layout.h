// The bar with a button for each drive: which buttons there are and where they stand.
#pragma once

#include <string>
#include <vector>

#include "foundation/controls/rect.h"
#include "panels/drawing/drive_glyph.h"
#include "platform/drives/volumes.h"

struct DriveButton {
  char character = 'c';  // lower-case letter, digit of a connection or "\"
  DriveGlyph kind = DriveGlyph::Fixed;
  std::string hint = {};
  bool operator==(const DriveButton&) const = default;
};
// The buttons for these drives; `others` are open connections and the network. The bar is made anew when the
// answer is another one.
std::vector<DriveButton> DriveButtons(const std::vector<Drive>& drives,
                                      const std::vector<DriveButton>& others = {});

struct DriveBarParts {
  int buttons = 0;
  int rowHeight = 20;    // of a button
  bool showInfo = true;  // with root and parent button and the field for the free space
  bool flat = true;
};
struct DriveBarRects {
  std::vector<Rect> buttons;
  Rect root, parent, info;  // empty without showInfo
  int height = 0;           // of the whole bar
};
DriveBarRects ArrangeDriveBar(const DriveBarParts& parts, int width);

// What the button of the network reports. It shows a backslash, but that one means the root.
constexpr char kNetworkButton = '[';
