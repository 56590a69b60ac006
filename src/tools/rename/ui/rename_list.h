// The preview of the multi-rename window: old and new names, in an order that the user can change. New names
// are computed for the rows that are painted, and for no others.
#pragma once

#include <QTimer>

#include "foundation/ui/controls/controls.h"
#include "foundation/ui/controls/header_control.h"
#include "foundation/ui/controls/list_control.h"
#include "panels/model/file_collection.h"
#include "tools/rename/rename_rule.h"
#include "tools/rename/renamer.h"

namespace tools {

class RenameList : public QWidget {
 public:
  RenameList(std::vector<RenameRow> rows, ListOrder order);

  const std::vector<RenameRow>& Rows() const { return rows_; }
  void SetRows(std::vector<RenameRow> rows);
  const RenameRule& Rule() const { return rule_; }
  void SetRule(RenameRule rule);

  std::optional<std::string> Sample(bool extension) const;  // to choose a range from

  // The right edges of the columns, as the settings keep them.
  std::string Tabs() const;
  void SetTabs(std::string_view tabs);

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  enum Column { kOldName, kExtension, kNewName, kSize, kDate, kLocation, kColumns };

  QRect Cell(Column column, const QRect& row) const;
  QString Text(Column column, int row) const;
  void PaintRow(QPainter& painter, int row, const QRect& place, RowLook look) const;
  void SetUsualWidths();
  void SetWidths(std::vector<int> widths);
  void ShowWidths();
  void SortBy(int column);
  void ShowOrder();
  void MoveRow(int to);
  bool Key(QKeyEvent& event);
  void MouseMoved(QMouseEvent& event);
  void ShowTip();

  HeaderControl* const header_ = new HeaderControl;
  ListControl* const list_ = new ListControl;
  ListTip* const tip_ = new ListTip(list_);
  QTimer tipTimer_;
  std::vector<RenameRow> rows_;
  RenameRule rule_{{}};
  std::vector<int> widths_;  // as they are wished; the last column takes the rest
  ListOrder order_;
  bool dragging_ = false;
};

}  // namespace tools
