#include "mainwin/ui/command_line.h"

#include <QAbstractItemView>
#include <QLineEdit>

#include "foundation/settings.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/key_table.h"
#include "mainwin/ui/main_window.h"

bool CommandLineForbidden() {
  return CurrentSettings()->restrictInterface & kNoCommandLine;
}

void SetCommandLine(TZARVANE& window, const std::string& text) {
  if (CommandLineForbidden()) return;
  window.CmdLine->setEditText(ToQt(text));
  window.CmdLine->lineEdit()->end(false);
  window.CmdLineChange();
}

void FocusCommandLine(TZARVANE& window) {
  if (CommandLineForbidden()) return;
  window.CmdLine->show();  // what is hidden cannot get the keyboard; the layout follows
  window.CmdLine->setFocus();
  window.CmdLine->lineEdit()->end(false);
  window.CmdLineChange();
}

void TypeIntoCommandLine(TZARVANE& window, const std::string& text) {
  SetCommandLine(window, FromQt(window.CmdLine->currentText()) + text);
  FocusCommandLine(window);
}

void StepCommandHistory(TZARVANE& window, bool newer) {
  if (CommandLineForbidden()) return;
  const ComboBox& line = *window.CmdLine;
  const int at = line.findText(line.currentText(), Qt::MatchFixedString | Qt::MatchCaseSensitive);
  const int next = at < 0 ? (newer ? -1 : 0) : newer ? at - 1 : at + 1;
  SetCommandLine(window, FromQt(line.itemText(next)));
  FocusCommandLine(window);
}

void ToggleCommandHistory(TZARVANE& window) {
  if (CommandLineForbidden()) return;
  QComboBox& line = *window.CmdLine;
  if (line.view()->isVisible()) return line.hidePopup();
  FocusCommandLine(window);
  if (line.count() > 0) line.showPopup();
}
