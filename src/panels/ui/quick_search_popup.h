// The small line below a panel that shows what is being searched for while the user types.
#pragma once

#include <QFrame>
#include <QPointer>
#include <memory>

#include "foundation/ui/controls/list_control.h"
#include "panels/quick_search.h"

class QLineEdit;

class QuickSearchPopup : public QFrame {
 public:
  explicit QuickSearchPopup(QWidget* mainWindow);  // its parent
  ~QuickSearchPopup() override;

  // Opens below the list of this panel. `typed` is the first character; "" matches the entry under the
  // cursor.
  void Open(PanelState& panel, ListControl& list, const QString& typed);
  void Type(const QString& typed);
  bool IsOpen() const { return search_ != nullptr; }
  void Close();  // the list gets the keyboard back

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  bool HandleKey(const QKeyEvent& event);
  bool HandleInputMethod(const QInputMethodEvent& event);
  void Show(qsizetype caret);
  void PassOn(const QKeyEvent& event);

  QLineEdit* line_;
  QPointer<ListControl> list_;
  std::unique_ptr<QuickSearch> search_;
};
