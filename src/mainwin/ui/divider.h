// The line between the panels, with some room around it where the mouse finds it. While it is dragged only
// the line moves; the panels follow at the release.
#pragma once

#include <QWidget>
#include <functional>
#include <memory>

#include "foundation/ui/controls/controls.h"

class Divider : public QWidget {
 public:
  explicit Divider(QWidget* parent);
  void Place(const QRect& line, bool vertical);  // vertical: panels one above the other

  // Where the pointer stands in the parent; `snap`: quarters only. Answers the value to show, -1 for none.
  std::function<int(const QPoint& pointer, bool snap)> OnDrag;
  std::function<void()> OnDragged;
  std::function<void(const QPoint& global)> OnMenu;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  void Track(const QMouseEvent& event);
  QRect line_;                    // in this widget
  std::unique_ptr<ListTip> tip_;  // exists while the line is dragged
};
