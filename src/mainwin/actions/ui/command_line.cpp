#include "mainwin/actions/ui/command_line.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <optional>

#include "foundation/controls/combo_history.h"
#include "foundation/settings.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/line_text.h"
#include "foundation/ui/typing_focus.h"
#include "mainwin/actions/command_text.h"
#include "mainwin/actions/run_command_line.h"
#include "mainwin/input/key_table.h"
#include "mainwin/input/line_edit_keys.h"
#include "mainwin/ui/main_window.h"
#include "remote/connections/typed_line.h"

namespace {

constexpr char kSection[] = "Command line history";

void ShowHistory(ComboBox& line, const ComboHistory& history) {
  const QSignalBlocker quiet(line);
  line.clear();
  for (const std::string& entry : history.Entries()) AddLineItem(line, entry);
  line.setCurrentIndex(-1);
  SetLineText(line, "");
}

// The text after a key that deletes by words.
std::optional<LineEdited> Edited(const QKeyEvent& key, const QLineEdit& line) {
  const std::u16string text = line.text().toStdU16String();
  const int caret = line.hasSelectedText() ? line.selectionStart() : line.cursorPosition();
  switch (key.key()) {
    case Qt::Key_K:
      return LineEdited{text.substr(0, static_cast<std::size_t>(caret)), caret};
    case Qt::Key_Backspace:
    case Qt::Key_W:
      return DeleteWord(text, caret, false);
    case Qt::Key_T:
      return DeleteWord(text, caret, true);
    default:
      return std::nullopt;
  }
}

// A double click behind the text runs it. On the text it selects a word, as everywhere.
bool RunsLine(const QMouseEvent& click, QLineEdit& line) {
  const QPoint before = click.pos() - QPoint(line.fontMetrics().averageCharWidth(), 0);
  return click.button() == Qt::LeftButton && !line.text().isEmpty() &&
         line.cursorPositionAt(before) == line.text().size();
}

}  // namespace

CommandLineKeeper::CommandLineKeeper(TZARVANE& window) : window_(window) {
  atStart_.Load(kSection, MainSettings());
  ShowHistory(*window.CmdLine, atStart_);
  window.CmdLine->setCompleter(nullptr);  // Enter runs what was typed, and no more
  window.CmdLine->installEventFilter(this);
  window.CmdLine->lineEdit()->installEventFilter(this);
}

void CommandLineKeeper::SaveHistory() const {
  const ComboBox& line = *window_.CmdLine;
  if (!CurrentSettings()->saveCommands) return;
  ComboHistory history = atStart_;
  history.Clear();
  for (int i = line.count() - 1; i >= 0; --i) history.Add(WithoutPasswords(LineItem(line, i)));
  (void)history.Save(kSection, MainSettings());  // the program ends: nobody could do anything about it
}

bool CommandLineKeeper::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::MouseButtonDblClick) {
    const auto& click = *static_cast<QMouseEvent*>(event);
    if (!RunsLine(click, *window_.CmdLine->lineEdit())) return false;
    RunCommandLine(window_, HeldKeys(click.modifiers()));
    return true;
  }
  if (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride) return false;
  const auto& key = *static_cast<QKeyEvent*>(event);
  if (key.modifiers() != Qt::ControlModifier) return false;
  QLineEdit& line = *window_.CmdLine->lineEdit();
  const auto edited = Edited(key, line);
  if (!edited) return false;
  event->accept();
  if (event->type() == QEvent::ShortcutOverride) return true;
  line.setText(QString::fromStdU16String(edited->text));
  line.setCursorPosition(edited->caret);
  return true;
}

void RunCommandLine(TZARVANE& window, const Modifiers& held) {
  ComboBox& line = *window.CmdLine;
  const std::string command = LineText(line);
  ComboHistory history;
  for (int i = line.count() - 1; i >= 0; --i) history.Add(LineItem(line, i));
  if (!remote::HoldsSecret(command)) history.Add(WithoutPasswords(command));
  ShowHistory(line, history);
  window.FocusActivePanel();
  ExecuteCommandLine(command, held);
  window.CmdLineChange();
}

bool CommandLineForbidden() {
  return CurrentSettings()->restrictInterface & kNoCommandLine;
}

void SetCommandLine(TZARVANE& window, const std::string& text) {
  if (CommandLineForbidden()) return;
  SetLineText(*window.CmdLine, text);
  window.CmdLine->lineEdit()->end(false);
  window.CmdLineChange();
}

void FocusCommandLine(TZARVANE& window) {
  if (CommandLineForbidden()) return;
  window.CmdLine->show();  // what is hidden cannot get the keyboard; the layout follows
  window.CmdLine->setFocus(kWhileTyping);
  window.CmdLine->lineEdit()->end(false);
  window.CmdLineChange();
}

void TypeIntoCommandLine(TZARVANE& window, const std::string& text) {
  SetCommandLine(window, LineText(*window.CmdLine) + text);
  FocusCommandLine(window);
}

void StepCommandHistory(TZARVANE& window, bool newer) {
  if (CommandLineForbidden()) return;
  const ComboBox& line = *window.CmdLine;
  const int at = line.findText(line.currentText(), Qt::MatchFixedString | Qt::MatchCaseSensitive);
  const int next = at < 0 ? (newer ? -1 : 0) : newer ? at - 1 : at + 1;
  SetCommandLine(window, LineItem(line, next));
  FocusCommandLine(window);
}

void ToggleCommandHistory(TZARVANE& window) {
  if (CommandLineForbidden()) return;
  QComboBox& line = *window.CmdLine;
  if (line.view()->isVisible()) return line.hidePopup();
  FocusCommandLine(window);
  if (line.count() > 0) line.showPopup();
}
