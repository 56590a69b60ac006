// Finds a text in both files of a comparison: the hit in the nearest row counts.
#pragma once

#include "foundation/text/text_pattern.h"
#include "tools/compare/comparison.h"

namespace tools {

struct SearchPlace {
  BySide<std::int64_t> position = {-1, -1};  // the next hit begins behind it, or before it
  BySide<std::optional<TextHit>> marks = {};
  int row = -1;  // of the marks; -1: nothing was found

  // For a search that begins in the view, whose rows are `top` to `below` - 1.
  static SearchPlace InView(const Comparison& comparison, int top, int below, bool backwards);
  bool Visible(const Comparison& comparison, int top, int below) const;
};

SearchPlace SearchBothFiles(const Comparison& comparison, const TextPattern& pattern, const SearchPlace& from,
                            bool backwards, Scan& scan);

}  // namespace tools
