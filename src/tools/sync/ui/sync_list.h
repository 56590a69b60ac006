// The list of the synchronise window: header and rows. Mouse and keys change the directions of the rows in
// place.
#pragma once

#include <QWidget>
#include <array>
#include <functional>
#include <vector>

#include "foundation/ui/controls/list_control.h"
#include "tools/sync/sync_row.h"

class HeaderControl;

namespace tools {

class SyncList : public QWidget {
 public:
  SyncList();
  ListControl* const box;
  std::function<void()> OnChanged, OnOpenPair;
  std::function<void(const QPoint& onScreen)> OnMenu;

  // Keeps the pointer until the next call; null shows an empty list. `shown` has bits of ShownRows.
  void Show(std::vector<SyncRow>* rows, bool asymmetric, int shown);
  void Refill(int shown);        // cursor, top row and selection stay on their rows
  void Apply(RowAction action);  // to the selection

  // Indexes of rows
  const std::vector<int>& Visible() const { return visible_; }
  std::vector<int> Selected() const;
  const SyncRow* CursorRow() const;

  void LoadColumns();  // call it once the window has its font: the widths come from that
  void SaveColumns() const;

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  SyncRow& RowAt(int line) const { return (*rows_)[visible_[line]]; }
  void Change(int line, RowAction action);
  int SymbolLineAt(const QPoint& point) const;  // -1: on none
  bool Pressed(QMouseEvent& event);
  bool KeyPressed(QKeyEvent& event);
  void OpenMenu(const QPoint& at);
  void ShowColumns();
  void Paint(QPainter& painter, int line, const QRect& place, RowLook look) const;
  void PaintFile(QPainter& painter, const SyncFile& file, Side side, const QRect& place) const;

  HeaderControl* const header_;
  std::vector<SyncRow>* rows_ = nullptr;
  std::vector<int> visible_;
  std::array<int, 6> edges_ = {};  // the right edge of each column but the last
  bool asymmetric_ = false, ownEdges_ = false;
  int pressedLine_ = -1;
};

}  // namespace tools
