#include "mainwin/config/ui/pages.h"

#include "foundation/text_ids.h"

namespace config {
namespace {

void AddSymbols(Page& page, QBoxLayout* in) {
  QButtonGroup* kind = Radios(in, {{"IdConfShowNoIcons", text::kNoSymbols, Symbols::None},
                                   {"IdConfshowStandardIcons", text::kOnlyStandardSymbols, Symbols::Standard},
                                   {"IdConfShowAllIcons", text::kAllSymbols, Symbols::All},
                                   {"IdConfAllAndEXE", text::kAlsoLaunchersSymbols, Symbols::AllAndOwn}});
  QCheckBox* removable = CheckBox("NotOnFloppy", text::kSymbolsNotOnRemovable);
  QCheckBox* net = CheckBox("NotOnNet", text::kSymbolsNotOnNetwork);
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
  page.Check(in, "IdConf_tooltips", text::kShowButtonTips, Bit(kTips, kOfButtons));
  page.Check(in, "IdConf_drivetips", text::kShowDriveTips, Bit(kTips, kOfDrives));
  QCheckBox* names = page.Check(in, "IdConf_NameTips", text::kShowLongNamesAsTips, NameTipsOption());
  QCheckBox* comments = page.Check(Indented(in), "IdConf_Win32Tips", text::kShowCommentsInTips,
                                   Member(&Settings::win32TipWindows));
  page.EnableWhile({comments}, [=] { return names->isChecked(); });
}

}  // namespace

void DisplayPage(Page& page) {
  page.Renewals = kRenewLists;
  QBoxLayout* files = Group(page.Body, text::kFileDisplay);
  page.Check(files, "IdConfshowhidsys", text::kShowHiddenFiles, Member(&Settings::showHiddenSystem));
  page.Check(files, "IdConfLower83Names", text::kShow83NamesLowercase, Member(&Settings::small83Names));
  page.Check(files, "IdConfOldStyleTree", text::kLoadWholeTree, Member(&Settings::oldStyleTree));
  page.Check(files, "IdTreeNoAutoChange", text::kTreeOpensOtherWindow,
             Inverted(Member(&Settings::autoTreeChange)));
  page.Check(files, "IdShowUpdir", text::kShowParentInRoot, Member(&Settings::showParentDirInRoot));

  QBoxLayout* both = Line(page.Body);
  AddSymbols(page, Group(both, text::kShowSymbolsLeftOfName));
  page.Bind(ValueOf(Radios(Group(both, text::kSortingFolders),
                           {{"IdConfDirsByName", text::kFoldersByName, true},
                            {"IdConfDirsLikeFiles", text::kFoldersLikeFiles, false}})),
            AsNumber(Member(&Settings::sortDirsByName)));
  AddTips(page, Group(page.Body, text::kHelpTexts));
}

}  // namespace config
