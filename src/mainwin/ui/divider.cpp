#include "mainwin/ui/divider.h"

#include <QMouseEvent>
#include <QPainter>

#include "foundation/texts.h"

Divider::Divider(QWidget* parent) : QWidget(parent) {
  setObjectName("SplitPanel");
}

void Divider::Place(const QRect& line, bool vertical) {
  constexpr int kAround = 2;
  const int x = vertical ? 0 : kAround, y = vertical ? kAround : 0;
  setCursor(vertical ? Qt::SplitVCursor : Qt::SplitHCursor);
  setGeometry(line.adjusted(-x, -y, x, y));
  line_ = QRect(QPoint(x, y), line.size());
}

void Divider::paintEvent(QPaintEvent*) {
  if (tip_) QPainter(this).fillRect(line_, palette().color(QPalette::WindowText));
}

void Divider::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  tip_ = std::make_unique<ListTip>(this);
  raise();
  Track(*event);
}

void Divider::mouseMoveEvent(QMouseEvent* event) {
  if (tip_) Track(*event);
}

void Divider::Track(const QMouseEvent& event) {
  const bool snap = event.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
  const int value = OnDrag(mapToParent(event.pos()), snap);
  if (value < 0) return;
  const QPoint at = event.globalPosition().toPoint() + QPoint(12, 12);
  tip_->ShowText(FillPlaceholders("%li.%li %%", {value / 10, value % 10}), at.x(), at.y());
  update();
}

void Divider::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::RightButton && !tip_ && OnMenu) OnMenu(event->globalPosition().toPoint());
  if (event->button() != Qt::LeftButton || !tip_) return;
  tip_.reset();
  update();
  OnDragged();
}
