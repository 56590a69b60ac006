// Gets every key of the main window before its widgets, looks it up in the key table
// (mainwin/input/key_table.h) and does what that says.
#pragma once

#include <QObject>
#include <QString>

#include "mainwin/input/key_selection.h"
#include "mainwin/input/key_table.h"
#include "mainwin/input/letter_search.h"
#include "panels/model/side.h"

class QKeyEvent;
class QLineEdit;
class QuickSearchPopup;
class TZARVANE;

class KeyFilter : public QObject {
 public:
  explicit KeyFilter(TZARVANE& window);

  void SetShortcuts(ShortcutTable shortcuts) { shortcuts_ = std::move(shortcuts); }
  CommandKeys MenuKeys() const;        // to be shown beside menu items
  void TypeText(const QString& text);  // a text that a list got and no key rule used
  QLineEdit* ComposingLine() const;    // shows a text that an input method has not completed yet
  void OpenQuickSearch(const QString& typed = {});

  std::function<void(Side side)> OnCursorMoved;  // by a key, whatever moved it

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  KeyContext Context() const;
  KeyAction LookUp(const QKeyEvent& event) const;
  bool Handle(const QKeyEvent& event);
  bool CarryOut(const KeyAction& action, const QKeyEvent& event);
  void Select(const KeyAction& action);
  void Run(const KeyAction& action, Modifiers held);
  void Escape();
  void Space();
  void LeaveCommandLine(int direction);
  void NameToCommandLine(bool withPath);
  void OpenMenu(bool ofPanel);

  TZARVANE& window_;
  ShortcutTable shortcuts_;
  KeySelection selecting_;
  LetterSearch letters_;
  QuickSearchPopup* search_;
};
