// Reads RTF as runs of styled text. Pictures, objects and all else that is no text are left out.
#pragma once

#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace viewer {

struct RichStyle {
  bool bold = false, italic = false, underline = false;
  int halfPoints = 24;  // the size of the font
  int color = -1;       // 0xRRGGBB; -1: the viewer's own
  bool operator==(const RichStyle&) const = default;
};

struct RichRun {
  std::string text;  // a line feed ends a paragraph; cells of tables are parted by tabs
  RichStyle style;
};
using RichText = std::vector<RichRun>;

RichText ParseRtf(std::string_view rtf, const std::stop_token& stop = {});

}  // namespace viewer
