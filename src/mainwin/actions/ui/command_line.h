// The only ways in which the program writes into the command line or gives it the keyboard: some
// installations have none, and then these do nothing.
#pragma once

#include <QObject>
#include <string>

#include "foundation/controls/combo_history.h"
#include "foundation/work/messages.h"

class TZARVANE;

bool CommandLineForbidden();
void SetCommandLine(TZARVANE& window, const std::string& text);  // the caret at its end; "" clears it
void FocusCommandLine(TZARVANE& window);                         // shows its row when the layout hides it
void TypeIntoCommandLine(TZARVANE& window, const std::string& text);
void RunCommandLine(TZARVANE& window, const Modifiers& held);  // what stands there, which is cleared
void StepCommandHistory(TZARVANE& window, bool newer);
// Opens the list of former commands, or closes it when it is open.
void ToggleCommandHistory(TZARVANE& window);

// Keeps the former commands from run to run, and edits by words.
class CommandLineKeeper : public QObject {
 public:
  explicit CommandLineKeeper(TZARVANE& window);
  void SaveHistory() const;  // when the program ends

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  TZARVANE& window_;
  ComboHistory atStart_;
};
