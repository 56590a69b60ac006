// Colours by file type: up to 100 rules of the user, each a list of masks or a saved search (">name"). The
// first rule that takes an entry gives its colour. For the window's thread only.
#pragma once

#include "panels/model/file_item.h"

constexpr int kNoRuleColor = -2;

void LoadColorFilters();                         // with the settings, and whenever the rules have changed
int GetColorFilterColor(const FileData& entry);  // 0xBBGGRR, or kNoRuleColor
// Brings rules such as "younger than a day" up to the present time. True: there are such rules, so
// ForgetColors (panel_colors.h) is due.
bool RefreshColorFilterDates();
