#include "mainwin/config/ui/pages.h"

#include "foundation/text_ids.h"

namespace config {

void LayoutPage(Page& page) {
  using L = LayoutSwitches;
  page.Renewals = kRenewBars;
  QBoxLayout* all = Group(page.Body, text::kScreenLayout);
  const auto check = [&](QBoxLayout* in, const char* name, int text, bool L::*on) {
    return page.Check(in, name, text, LayoutOption(on));
  };
  check(all, "idShowButtonBar", text::kShowButtonBar, &L::buttonBar);
  QCheckBox* drives = check(all, "idShowDriveButtons", text::kShowDriveButtons, &L::driveBar1);
  QCheckBox* twoBars = check(Indented(all), "idTwoDriveBars", text::kShowTwoDriveBars, &L::driveBar2);
  QCheckBox* flat = check(Indented(all), "idFlatDriveBar", text::kFlatIcons, &L::driveBarFlat);
  check(all, "idFlatInterface", text::kFlatInterface, &L::interfaceFlat);
  check(all, "idShowDriveCombo", text::kShowDriveCombobox, &L::driveCombo);
  check(all, "idShowTabs", text::kShowFolderTabs, &L::directoryTabs);
  QCheckBox* path = CheckBox("idShowCurDir", text::kShowCurrentFolder);
  QCheckBox* buttons = CheckBox("idShowHistHotButtons", text::kShowHistoryButtons);
  all->addWidget(path);
  Indented(all)->addWidget(buttons);
  check(all, "idShowTabheader", text::kShowTabstopHeader, &L::tabHeader);
  check(all, "idShowStatusbar", text::kShowStatusBar, &L::statusBar);
  QCheckBox* commandLine = check(all, "idShowCmdLine", text::kShowCommandLine, &L::cmdLine);
  check(all, "idShowKeyButtons", text::kShowFunctionKeys, &L::keyButtons);

  // The buttons stand in the line of the path, so their key is written whenever that one is.
  const Option<bool> pathOption = LayoutOption(&L::curDir),
                     buttonsOption = LayoutOption(&L::historyHotlistButtons);
  page.Bind(ValueOf(buttons), buttonsOption);
  page.Bind(ValueOf(path), {pathOption.get, [=](Changes& changes, bool on) {
                              pathOption.set(changes, on);
                              buttonsOption.set(changes, on && buttons->isChecked());
                            }});

  QObject::connect(drives, &QCheckBox::clicked, twoBars, [=](bool on) {
    if (!on) twoBars->setChecked(false);
  });
  page.EnableWhile({twoBars, flat}, [=] { return drives->isChecked(); });
  page.EnableWhile({buttons}, [=] { return path->isChecked(); });
  page.Grey(commandLine, text::kNoCommandLineByAdministrator,
            [] { return CurrentSettings()->restrictInterface & kNoCommandLine; });
}

}  // namespace config
