// The tips over both file lists. They show a name that does not fit its column and, with the setting
// win32TipWindows, the comment, type, date and size of the file.
#pragma once

#include <QObject>
#include <functional>
#include <memory>
#include <string>

#include "foundation/ui/controls/controls.h"
#include "panels/model/side.h"
#include "panels/ui/panel_view.h"

class NameTips : public QObject {
 public:
  explicit NameTips(PanelWidget* const (&panels)[2]);  // by side
  ~NameTips() override;
  void ShowAtCursor(Side side);  // moves the pointer to the entry under the cursor, whose tip then shows
  void Hide();
  std::function<bool()> MayShow;  // false while something is dragged, edited in place or a menu is open

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  class CommentReader;
  void Tick();
  int RowUnderPointer() const;
  std::string NameFor(int row, int x) const;
  std::string TextFor(int row, int x);
  void Show(int row, const std::string& text);
  QPoint Pointer() const;  // in the list

  PanelWidget* const panels_[2];
  std::unique_ptr<ListTip> tip_;
  std::shared_ptr<CommentReader> comment_;
  Side side_ = kLeft;
  int row_ = -1;
  std::uint32_t list_ = 0;
};
