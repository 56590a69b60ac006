#include "panels/drawing/color_filters.h"

#include <memory>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text/mask_list.h"
#include "panels/drawing/panel_colors.h"
#include "panels/model/match_file.h"

namespace {

constexpr int kMostRules = 100;

struct Rule {
  std::unique_ptr<TMatchFile> matcher;  // null: the masks decide
  MaskList masks;
  int color = kNoRuleColor;
};

std::vector<Rule>& Rules() {
  static std::vector<Rule> rules;
  return rules;
}

}  // namespace

void LoadColorFilters() {
  std::vector<Rule>& rules = Rules();
  rules.clear();
  if (!CurrentSettings()->colorFilters) return;
  const IniFile settings = MainSettings();
  for (int number = 1; number <= kMostRules; ++number) {
    const std::string key = "ColorFilter" + std::to_string(number);
    const std::string filter = settings.Get("Colors", key);
    if (filter.empty()) break;
    Rule rule;
    if (filter.starts_with('>')) {
      rule.matcher = CreateMatcherFromFilter(filter);
      if (!rule.matcher) continue;
      rule.matcher->FindText = rule.matcher->DupeFinder = false;  // colours never cost a look into files
    } else {
      rule.masks = MaskList(filter);
    }
    rule.color = ReadColor(settings, key + "Color", kNoRuleColor);
    rules.push_back(std::move(rule));
  }
}

int GetColorFilterColor(const FileData& entry) {
  const std::vector<Rule>& rules = Rules();
  if (rules.empty()) return kNoRuleColor;
  const FoldedName name(entry.LastPart());
  for (const Rule& rule : rules)
    if (rule.matcher ? rule.matcher->Match(entry) : rule.masks.Matches(name)) return rule.color;
  return kNoRuleColor;
}

bool RefreshColorFilterDates() {
  bool any = false;
  for (Rule& rule : Rules())
    if (rule.matcher && rule.matcher->RefreshAgeBound()) any = true;
  return any;
}
