#include "mainwin/config/ui/pages.h"

namespace config {

void LayoutPage(Page& page) {
  using L = LayoutSwitches;
  page.Renewals = kRenewBars;
  QBoxLayout* all = Group(page.Body, 5104 /* Screen layout */);
  const auto check = [&](QBoxLayout* in, const char* name, int text, bool L::*on) {
    return page.Check(in, name, text, LayoutOption(on));
  };
  check(all, "idShowButtonBar", 5105 /* Show button bar */, &L::buttonBar);
  QCheckBox* drives = check(all, "idShowDriveButtons", 5106 /* Show drive buttons */, &L::driveBar1);
  QCheckBox* twoBars =
      check(Indented(all), "idTwoDriveBars", 5107 /* Show two drive button bars (fixed ... */, &L::driveBar2);
  QCheckBox* flat = check(Indented(all), "idFlatDriveBar", 5108 /* Flat icons */, &L::driveBarFlat);
  check(all, "idFlatInterface", 5109 /* Flat user interface (button bar ... */, &L::interfaceFlat);
  check(all, "idShowDriveCombo", 5110 /* Show drive combobox */, &L::driveCombo);
  check(all, "idShowTabs", 5111 /* Show directory tabs */, &L::directoryTabs);
  QCheckBox* path = CheckBox("idShowCurDir", 5112 /* Show current directory */);
  QCheckBox* buttons = CheckBox("idShowHistHotButtons", 5113 /* Show buttons for history list and ... */);
  all->addWidget(path);
  Indented(all)->addWidget(buttons);
  check(all, "idShowTabheader", 5114 /* Show tabstop header */, &L::tabHeader);
  check(all, "idShowStatusbar", 5115 /* Show status bar */, &L::statusBar);
  QCheckBox* commandLine = check(all, "idShowCmdLine", 5116 /* Show command line */, &L::cmdLine);
  check(all, "idShowKeyButtons", 5117 /* Show function key buttons */, &L::keyButtons);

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
  page.Grey(commandLine, 5118 /* The administrator has switched the ... */,
            [] { return CurrentSettings()->restrictInterface & kNoCommandLine; });
}

}  // namespace config
