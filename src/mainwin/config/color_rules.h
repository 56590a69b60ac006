// The list of colours by file type, as its dialog edits it.
#pragma once

#include <string>
#include <vector>

#include "platform/errors.h"

namespace config {

struct ColorRule {
  std::string type;  // masks, or ">" and the name of a saved search
  int color;         // 0xBBGGRR; below 0: none
  bool operator==(const ColorRule&) const = default;
};
using ColorRules = std::vector<ColorRule>;
constexpr int kMostColorRules = 100;

ColorRules ReadColorRules();
[[nodiscard]] IoError WriteColorRules(const ColorRules& rules);  // the other colours stay

// A rule for the same type takes the new one's place. Else it replaces row `chosen`, or is added behind it
// (-1: at the top). Gives its row.
enum class Put { Add, Replace };
int PutColorRule(ColorRules& rules, ColorRule rule, int chosen, Put how);
void MoveColorRule(ColorRules& rules, int from, int to);

}  // namespace config
