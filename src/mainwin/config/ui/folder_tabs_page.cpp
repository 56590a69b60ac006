#include "mainwin/config/ui/pages.h"

namespace config {
namespace {

Option<bool> TabBit(int bit) {
  return Bit(kTabOptions, 1 << bit);
}

void AddRows(Page& page, QBoxLayout* in) {
  QCheckBox* several = CheckBox("ChkTabsMultiLines", 5177 /* Tabs on multiple lines */);
  QCheckBox* same = CheckBox("ChkTabsSameWidth", 5178 /* All tabs have same width */);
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
  QCheckBox* limit = CheckBox("ChkTabsLimitOption", 5179 /* Limit tab title length to: */);
  page.Bind(ValueOf(limit), TabBit(3));
  QSpinBox* length = page.Number("EdtTabsLimitLength", 999, Member(&Settings::dirTabLimit));
  Line(in, {limit, length, Label(5180 /* characters */)});
  page.EnableWhile({length}, [=] { return limit->isChecked(); });
}

}  // namespace

void FolderTabsPage(Page& page) {
  page.Renewals = kRenewBars;
  QBoxLayout* all = Group(page.Body, 5181 /* Folder tab headers */);
  page.Check(all, "ChkTabsAlwaysVisible", 5182 /* Show tab header also when there is ... */, TabBit(0));
  AddRows(page, all);
  AddLimit(page, all);
  page.Check(all, "ChkTabsConfirmClose", 5183 /* Confirm close all tabs */, TabBit(4));
  page.Check(all, "ChkTabsCloseDoubleClick", 5184 /* Close tab on double click */, TabBit(5));
  page.Check(all, "ChkTabsOpenForeground", 5185 /* Ctrl+Up opens new tab in foreground */, TabBit(6));
  page.Check(all, "ChkTabsOpenNearCurrent", 5186 /* Open new tabs near current tab */, TabBit(7));
  page.Check(all, "ChkTabsLockedAsterisk", 5187 /* Show locked tabs with an asterisk */, TabBit(8));
  page.Check(all, "ChkTabsActivateTarget", 5188 /* Activate target panel when clicking ... */, TabBit(9));
}

}  // namespace config
