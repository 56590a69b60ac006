#include "foundation/ui/controls/header_control.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <numeric>

#include "foundation/controls/header_sections.h"
#include "foundation/ui/qt_text.h"
#include "foundation/ui/shades.h"

namespace {

constexpr int kTextMargin = 5, kArrowWidth = 7;

void PaintArrow(QPainter& painter, const QRect& place, bool ascending) {
  const double middle = place.center().y() + 0.5, height = ascending ? -2 : 2;
  QPainterPath path;
  path.moveTo(place.left(), middle - height);
  path.lineTo(place.left() + kArrowWidth / 2.0, middle + height);
  path.lineTo(place.left() + kArrowWidth, middle - height);
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(painter.pen().color(), 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawPath(path);
  painter.restore();
}

}  // namespace

HeaderControl::HeaderControl(QWidget* parent) : QWidget(parent) {
  setLayoutDirection(Qt::LeftToRight);
  setMouseTracking(true);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void HeaderControl::SetSections(const std::vector<std::string>& captions) {
  sections_.resize(captions.size());
  widths_.resize(captions.size());
  for (std::size_t i = 0; i < captions.size(); ++i) sections_[i].caption = ToQt(captions[i]);
  update();
}

void HeaderControl::SetWidths(std::vector<int> widths) {
  widths.resize(sections_.size());
  if (widths == widths_) return;
  widths_ = std::move(widths);
  update();
}

void HeaderControl::SetAlignment(int section, Qt::Alignment alignment) {
  sections_[section].alignment = alignment;
  update();
}

void HeaderControl::SetSelected(int section, int arrow) {
  selected_ = section;
  arrow_ = arrow;
  update();
}

void HeaderControl::SetFlat(bool flat) {
  flat_ = flat;
  update();
}

QSize HeaderControl::sizeHint() const {
  return {std::accumulate(widths_.begin(), widths_.end(), 0), fontMetrics().height() + 6};
}

void HeaderControl::PaintSection(QPainter& painter, std::size_t section, const QRect& place) const {
  const QColor face = palette().color(QPalette::Button), ink = palette().color(QPalette::ButtonText);
  const bool selected = static_cast<int>(section) == selected_;
  const bool pressed = pressed_ && dragged_ < 0 && static_cast<int>(section) == hovered_;
  if (selected || pressed || static_cast<int>(section) == hovered_)
    painter.fillRect(place, Mixed(face, ink, pressed ? 0.16 : 0.06));
  painter.setPen(Mixed(face, ink, 0.22));
  painter.drawLine(place.right(), place.top() + (flat_ ? 3 : 0), place.right(),
                   place.bottom() - (flat_ ? 3 : 0));

  QRect text = place.adjusted(kTextMargin, 0, -kTextMargin, 0);
  const QString caption = sections_[section].caption;
  const bool arrow = selected && arrow_ != 0;
  painter.setPen(ink);
  if (arrow && text.width() >= kArrowWidth) {
    const int room = text.width() - kArrowWidth - 4;
    const int width = std::min(fontMetrics().horizontalAdvance(caption), std::max(room, 0));
    // The arrow stands on the inner side of the caption, so that captions stay in line with their columns.
    const bool right = sections_[section].alignment & Qt::AlignRight;
    const int x = right ? text.right() - width - 4 - kArrowWidth : text.left() + width + 5;
    PaintArrow(painter, QRect(x, place.top(), kArrowWidth, place.height()), arrow_ > 0);
    text.setWidth(right ? text.width() : room);
    if (right) text.setLeft(text.right() - width);
  }
  painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine | sections_[section].alignment,
                   fontMetrics().elidedText(caption, Qt::ElideRight, text.width()));
}

void HeaderControl::paintEvent(QPaintEvent* event) {
  QPainter painter(this);
  painter.setLayoutDirection(layoutDirection());
  const QColor face = palette().color(QPalette::Button);
  painter.fillRect(event->rect(), face);
  int left = 0;
  for (std::size_t i = 0; i < sections_.size(); left += widths_[i++])
    if (widths_[i] > 0) PaintSection(painter, i, QRect(left, 0, widths_[i], height() - 1));
  painter.setPen(Mixed(face, palette().color(QPalette::ButtonText), 0.22));
  painter.drawLine(0, height() - 1, width(), height() - 1);
}

void HeaderControl::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  pressed_ = true;
  resized_ = false;
  pressX_ = event->position().toPoint().x();
  dragged_ = resizable_ ? HeaderBorderAt(widths_, pressX_) : -1;
  widthsBefore_ = widths_;
  qApp->installEventFilter(this);  // Esc goes to whoever has the focus
  update();
}

void HeaderControl::mouseMoveEvent(QMouseEvent* event) {
  const int x = event->position().toPoint().x();
  if (dragged_ >= 0) {
    SetWidths(ResizeSection(widthsBefore_, dragged_, x - pressX_));
    resized_ = widths_ != widthsBefore_;
    if (OnSizing) OnSizing(std::accumulate(widths_.begin(), widths_.begin() + dragged_ + 1, 0) - 1);
    return;
  }
  const bool border = resizable_ && HeaderBorderAt(widths_, x) >= 0;
  if (border != (cursor().shape() == Qt::SplitHCursor))
    setCursor(border ? Qt::SplitHCursor : Qt::ArrowCursor);
  const int hovered = rect().contains(event->position().toPoint()) ? HeaderSectionAt(widths_, x) : -1;
  if (hovered != hovered_) update();
  hovered_ = hovered;
}

void HeaderControl::EndDrag() {
  const bool sizing = dragged_ >= 0;
  qApp->removeEventFilter(this);
  pressed_ = false;
  dragged_ = -1;
  update();
  if (sizing && OnSizing) OnSizing(-1);
}

void HeaderControl::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !pressed_) return;
  const QPoint point = event->position().toPoint();
  EndDrag();
  if (resized_) {
    if (OnSized) OnSized();
  } else if (const int section = HeaderSectionAt(widths_, point.x());
             section >= 0 && rect().contains(point)) {
    if (OnSectionClick) OnSectionClick(section);
  }
}

void HeaderControl::leaveEvent(QEvent*) {
  hovered_ = -1;
  update();
}

bool HeaderControl::eventFilter(QObject* object, QEvent* event) {
  const bool key = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
  if (!key || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape)
    return QWidget::eventFilter(object, event);
  SetWidths(widthsBefore_);
  EndDrag();
  return true;
}
