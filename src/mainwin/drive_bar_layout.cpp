#include "mainwin/drive_bar_layout.h"

#include <algorithm>

#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/paths.h"

namespace {

constexpr int kTop = 3, kGap = 2, kGlyph = 16;

std::string HintOf(const Drive& drive) {
  const std::string own = MainSettings().Get("DriveHints", std::string(1, drive.letter));
  if (!own.empty()) return own;
  switch (drive.kind) {
    case VolumeKind::Removable:
      return LoadLangString(text::kRemovableDisk);
    case VolumeKind::Cd:
      return "CD-ROM";
    case VolumeKind::Ram:
      return LoadLangString(text::kRamDisk);
    default:
      if (!drive.share.empty()) return (drive.mounted ? "" : "(X) ") + drive.share;
      return drive.label.empty() ? HostPath(std::string{drive.letter, ':', '\\'}) : drive.label;
  }
}

// Places buttons from left to right and begins a new row when one more would not fit.
struct Row {
  int width, step, height;
  int used = 0, top = kTop;
  bool Full() const { return step * (used + 2) > width; }
  int Left() const { return step * used + 1; }
  void Next() {
    const bool full = Full();
    used = full ? 0 : used + 1;
    if (full) Break();
  }
  void Break() { top += height + kGap; }
};

}  // namespace

std::vector<DriveButton> DriveButtons(const std::vector<Drive>& drives,
                                      const std::vector<DriveButton>& others) {
  std::vector<DriveButton> buttons;
  for (const Drive& drive : drives) {
    if (!IsDriveAllowed(drive.letter) || drive.kind == VolumeKind::None) continue;
    const bool missing = drive.kind == VolumeKind::Network && !drive.mounted;
    const auto kind = missing ? DriveGlyph::Unavailable : static_cast<DriveGlyph>(drive.kind);
    buttons.push_back({drive.letter, kind, HintOf(drive)});
  }
  buttons.insert(buttons.end(), others.begin(), others.end());
  return buttons;
}

DriveBarRects ArrangeDriveBar(const DriveBarParts& parts, int width) {
  const int height = parts.rowHeight, button = height + kGlyph;
  DriveBarRects rects;
  Row row{width, button + kGap, height};
  int bottom = kTop + height;
  for (int i = 0; i < parts.buttons; ++i) {
    rects.buttons.push_back({row.Left(), row.top, button, height});
    bottom = row.top + height;
    row.Next();
  }
  if (parts.showInfo) {
    constexpr int kRightEdge = 5, kInfoGap = 3;
    const int small = height * 4 / 5, leastInfo = 6 * button + 12;
    rects.root = {row.Left(), row.top, small, height};
    rects.parent = {rects.root.Right() + kGap, row.top, small, height};
    int left = rects.parent.Right() + kInfoGap;
    if (row.Full() || width - kRightEdge - left < leastInfo) {
      row.Break();
      left = kTop;
    }
    rects.info = {left, row.top, std::max(width - kRightEdge - left, 0), height};
    bottom = row.top + height;
  }
  rects.height = bottom + 2 + (parts.flat ? 2 : 0);
  return rects;
}
