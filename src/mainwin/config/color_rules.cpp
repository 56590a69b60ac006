#include "mainwin/config/color_rules.h"

#include "mainwin/config/options.h"
#include "panels/drawing/color_filters.h"
#include "panels/drawing/panel_colors.h"
#include "platform/unicode.h"

namespace config {
namespace {

std::string KeyOf(int row) {
  return "ColorFilter" + std::to_string(row + 1);
}

}  // namespace

ColorRules ReadColorRules() {
  const IniFile file = MainSettings();
  ColorRules rules;
  for (int row = 0; row < kMostColorRules; ++row) {
    std::string type = file.Get(kColors, KeyOf(row));
    if (type.empty()) break;
    rules.push_back({std::move(type), ReadColor(file, KeyOf(row) + "Color", kNoRuleColor)});
  }
  return rules;
}

// All numbers behind the list go, or a longer list would wake rules that stood behind a gap.
IoError WriteColorRules(const ColorRules& rules) {
  Changes changes;
  for (int row = 0; row < kMostColorRules; ++row) {
    const bool used = row < std::ssize(rules);
    changes.Set({kColors, KeyOf(row)}, used ? rules[row].type : "");
    changes.Set({kColors, KeyOf(row) + "Color"}, used ? std::to_string(rules[row].color) : "");
  }
  return changes.Write().error;
}

int PutColorRule(ColorRules& rules, ColorRule rule, int chosen, Put how) {
  int row = 0;
  while (row < std::ssize(rules) && Upper(rules[row].type) != Upper(rule.type)) ++row;
  if (row == std::ssize(rules)) {
    row = how == Put::Add ? chosen + 1 : chosen;
    if (how == Put::Add) rules.emplace(rules.begin() + row);
  }
  rules[row] = std::move(rule);
  return row;
}

void MoveColorRule(ColorRules& rules, int from, int to) {
  ColorRule rule = std::move(rules[from]);
  rules.erase(rules.begin() + from);
  rules.insert(rules.begin() + to, std::move(rule));
}

}  // namespace config
