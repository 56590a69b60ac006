#include "mainwin/config/ui/pages.h"

namespace config {
namespace {

void AddSymbols(Page& page, QBoxLayout* in) {
  QButtonGroup* kind =
      Radios(in, {{"IdConfShowNoIcons", 5119 /* No symbols */, Symbols::None},
                  {"IdConfshowStandardIcons", 5120 /* Only standard symbols */, Symbols::Standard},
                  {"IdConfShowAllIcons", 5121 /* All */, Symbols::All},
                  {"IdConfAllAndEXE", 5122 /* All, and launchers' own symbols */, Symbols::AllAndOwn}});
  QCheckBox* removable = CheckBox("NotOnFloppy", 5123 /* Not on removable drives */);
  QCheckBox* net = CheckBox("NotOnNet", 5124 /* Not on network drives */);
  for (QCheckBox* box : {removable, net}) Indented(in)->addWidget(box);
  page.Bind<Symbols>({[=] {
                        return Symbols{kind->checkedId(), removable->isChecked(), net->isChecked()};
                      },
                      [=](const Symbols& symbols) {
                        ValueOf(kind).show(symbols.kind);
                        removable->setChecked(symbols.notOnRemovable);
                        net->setChecked(symbols.notOnNet);
                      }},
                     SymbolsOption());
  page.EnableWhile({removable, net}, [=] { return kind->checkedId() == Symbols::AllAndOwn; });
}

void AddTips(Page& page, QBoxLayout* in) {
  constexpr int kOfButtons = 1, kOfDrives = 2;
  page.Check(in, "IdConf_tooltips", 5125 /* Show help texts for buttons (tooltips) */,
             Bit(kTips, kOfButtons));
  page.Check(in, "IdConf_drivetips", 5126 /* Show volume labels/network paths for ... */,
             Bit(kTips, kOfDrives));
  QCheckBox* names = page.Check(in, "IdConf_NameTips", 5127 /* Show filename in file list as tooltip ... */,
                                NameTipsOption());
  QCheckBox* comments = page.Check(Indented(in), "IdConf_Win32Tips", 5128 /* Show file comments in tips */,
                                   Member(&Settings::win32TipWindows));
  page.EnableWhile({comments}, [=] { return names->isChecked(); });
}

}  // namespace

void DisplayPage(Page& page) {
  page.Renewals = kRenewLists;
  QBoxLayout* files = Group(page.Body, 5129 /* File display */);
  page.Check(files, "IdConfshowhidsys", 5130 /* Show hidden/system files (for experts ... */,
             Member(&Settings::showHiddenSystem));
  page.Check(files, "IdConfLower83Names", 5131 /* Show old 8.3 filenames lowercase */,
             Member(&Settings::small83Names));
  page.Check(files, "IdConfOldStyleTree", 5132 /* Always load complete directory tree */,
             Member(&Settings::oldStyleTree));
  page.Check(files, "IdTreeNoAutoChange", 5133 /* Tree: Press ENTER to open dir in ... */,
             Inverted(Member(&Settings::autoTreeChange)));
  page.Check(files, "IdShowUpdir", 5134 /* Show parent dir also in root of drive */,
             Member(&Settings::showParentDirInRoot));

  QBoxLayout* both = Line(page.Body);
  AddSymbols(page, Group(both, 5135 /* Show symbols to the left of the ... */));
  page.Bind(ValueOf(Radios(Group(both, 5136 /* Sorting directories */),
                           {{"IdConfDirsByName", 5137 /* Always by name */, true},
                            {"IdConfDirsLikeFiles", 5138 /* Like files (also by time) */, false}})),
            AsNumber(Member(&Settings::sortDirsByName)));
  AddTips(page, Group(page.Body, 5139 /* Help texts */));
}

}  // namespace config
