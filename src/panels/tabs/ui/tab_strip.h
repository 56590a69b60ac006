// The row of folder tabs above a panel. It draws Tabs(side), shows and hides itself, and never takes the
// keyboard.
#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <vector>

#include "foundation/controls/rect.h"
#include "panels/model/side.h"

class FlatButton;

class TabStrip : public QWidget {
 public:
  explicit TabStrip(Side side, QWidget* parent = nullptr);

  void Refresh();  // after a change of the settings; changes of the tabs it notices itself

  // For drops, in screen coordinates. With `edge` the end of a full strip is no tab, so that there is always
  // room for a new one.
  int TabAtPoint(const QPoint& global, bool edge = false) const;  // -1: none
  bool PointInTabHeader(const QPoint& global) const;
  QRect TabRect(int index) const;

  std::function<void()> OnActivate;  // give the keyboard to its panel
  std::function<void(int index)> OnMenu;
  // The position on the other side for a tab that is dropped at this point of the screen. std::nullopt: the
  // point is not on the other side's strip.
  std::function<std::optional<int>(const QPoint& global)> OtherSideAt;

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  void Arrange();
  int Room() const;  // for tabs: without the scroll buttons
  void ScrollTo(int offset);
  int TabAt(const QPoint& point) const;
  void SetHovered(int index);
  void PaintTab(QPainter& painter, int index) const;
  void Drag(const QPoint& global);
  void Drop(const QPoint& global);
  void EndDrag();
  std::optional<int> PositionOnOtherSide(const QPoint& global) const;

  const Side side_;
  FlatButton *back_, *forward_;
  std::vector<QString> texts_;
  std::vector<Rect> rects_;
  int offset_ = 0, hovered_ = -1, pressed_ = -1;
  QPoint pressedAt_;
  bool dragging_ = false;
};
