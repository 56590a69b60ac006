#include "mainwin/config/ui/pages.h"

#include "foundation/text_ids.h"

namespace config {
namespace {

Option<bool> TabBit(int bit) {
  return Bit(kTabOptions, 1 << bit);
}

void AddRows(Page& page, QBoxLayout* in) {
  QCheckBox* several = CheckBox("ChkTabsMultiLines", text::kTabsOnMultipleLines);
  QCheckBox* same = CheckBox("ChkTabsSameWidth", text::kTabsOfSameWidth);
  in->addWidget(several);
  in->addWidget(same);
  Exclusive(several, same);
  const auto read = [=] {
    return same->isChecked() ? TabRows::SameWidth : several->isChecked() ? TabRows::Several : TabRows::One;
  };
  const auto show = [=](TabRows rows) {
    several->setChecked(rows == TabRows::Several);
    same->setChecked(rows == TabRows::SameWidth);
  };
  page.Bind<TabRows>({read, show}, TabRowsOption());
}

void AddLimit(Page& page, QBoxLayout* in) {
  QCheckBox* limit = CheckBox("ChkTabsLimitOption", text::kLimitTabTitles);
  page.Bind(ValueOf(limit), TabBit(3));
  QSpinBox* length = page.Number("EdtTabsLimitLength", 999, Member(&Settings::dirTabLimit));
  Line(in, {limit, length, Label(text::kCharacters)});
  page.EnableWhile({length}, [=] { return limit->isChecked(); });
}

}  // namespace

void FolderTabsPage(Page& page) {
  page.Renewals = kRenewBars;
  QBoxLayout* all = Group(page.Body, text::kFolderTabHeaders);
  page.Check(all, "ChkTabsAlwaysVisible", text::kShowSingleTab, TabBit(0));
  AddRows(page, all);
  AddLimit(page, all);
  page.Check(all, "ChkTabsConfirmClose", text::kConfirmCloseAllTabs, TabBit(4));
  page.Check(all, "ChkTabsCloseDoubleClick", text::kCloseTabOnDoubleClick, TabBit(5));
  page.Check(all, "ChkTabsOpenForeground", text::kNewTabInForeground, TabBit(6));
  page.Check(all, "ChkTabsOpenNearCurrent", text::kNewTabNearCurrent, TabBit(7));
  page.Check(all, "ChkTabsLockedAsterisk", text::kLockedTabsWithAsterisk, TabBit(8));
  page.Check(all, "ChkTabsActivateTarget", text::kActivatePanelByTab, TabBit(9));
}

}  // namespace config
