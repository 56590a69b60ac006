#include "panels/tabs/ui/tab_strip.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>
#include <QStyleOptionTab>
#include <QToolTip>

#include "foundation/settings.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tabs/tab_layout.h"

namespace {

constexpr int kPadding = 12, kLeastWidth = 52, kArrowWidth = 18, kDragDistance = 5;

TabFit FitOf(const Settings::Tabs& options) {
  return options.sameWidth ? TabFit::SameWidth : options.multiLine ? TabFit::SeveralRows : TabFit::OneRow;
}

// A picture of its own, because styles draw beyond the rectangle and ignore the painter's clipping.
QPixmap ShapeOf(QStyleOptionTab option, const QWidget& strip) {
  option.rect.moveTo(0, 0);
  QPixmap picture((option.rect.size() + QSize(1, 0)) * strip.devicePixelRatio());
  picture.setDevicePixelRatio(strip.devicePixelRatio());
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  strip.style()->drawControl(QStyle::CE_TabBarTabShape, &option, &painter, &strip);
  return picture;
}

}  // namespace

TabStrip::TabStrip(Side side, QWidget* parent)
    : QWidget(parent), side_(side), back_(new FlatButton(this)), forward_(new FlatButton(this)) {
  setObjectName(side == kLeft ? "LeftTabs" : "RightTabs");
  setMouseTracking(true);
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  for (FlatButton* button : {back_, forward_}) {
    const int direction = button == back_ ? -1 : 1;
    button->setArrowType(direction < 0 ? Qt::LeftArrow : Qt::RightArrow);
    button->setAutoRepeat(true);
    connect(button, &QToolButton::clicked, this, [=, this] { ScrollTo(offset_ + direction * Room() / 3); });
  }
  hide();
  Tabs(side).changed.Add([strip = QPointer(this)] {
    if (strip) strip->Refresh();
  });
}

void TabStrip::Refresh() {
  texts_.clear();
  for (const DirTab& tab : Tabs(side_).tabs) texts_.push_back(ToQt(tab.Text()));
  Arrange();
  setVisible(TabsShown(side_));
}

void TabStrip::Arrange() {
  if (texts_.empty()) return;
  std::vector<int> widths;
  for (const QString& text : texts_)
    widths.push_back(std::max(fontMetrics().horizontalAdvance(text) + 2 * kPadding, kLeastWidth));
  const int row = fontMetrics().height() + 10;
  rects_ = ArrangeTabs(widths, width(), row, FitOf(CurrentSettings()->tabs));
  setFixedHeight(rects_.back().Bottom());
  for (FlatButton* button : {back_, forward_}) button->setVisible(Room() < width());
  back_->setGeometry(Room(), 1, kArrowWidth, row - 2);
  forward_->setGeometry(Room() + kArrowWidth, 1, kArrowWidth, row - 2);
  // The current tab comes into view, with a glimpse of its neighbours.
  const Rect& current = rects_[std::min<std::size_t>(Tabs(side_).current, rects_.size() - 1)];
  const int glimpse = std::clamp((Room() - current.width) / 2, 0, kLeastWidth / 2);
  ScrollTo(std::min(std::max(offset_, current.Right() + glimpse - Room()), current.x - glimpse));
}

int TabStrip::Room() const {
  return !rects_.empty() && rects_.back().Right() > width() ? width() - 2 * kArrowWidth : width();
}

void TabStrip::ScrollTo(int offset) {
  const int last = std::max(rects_.back().Right() - Room(), 0);
  offset_ = std::clamp(offset, 0, last);
  back_->setEnabled(offset_ > 0);
  forward_->setEnabled(offset_ < last);
  update();
}

QRect TabStrip::TabRect(int index) const {
  return ToQt(rects_[index]).translated(-offset_, 0);
}

int TabStrip::TabAt(const QPoint& point) const {
  return point.x() >= 0 && point.x() < Room() ? ::TabAt(rects_, point.x() + offset_, point.y()) : -1;
}

int TabStrip::TabAtPoint(const QPoint& global, bool edge) const {
  constexpr int kEdge = 20;
  const QPoint point = mapFromGlobal(global);
  const int index = isVisible() ? TabAt(point) : -1;
  return edge && index == Tabs(side_).Count() - 1 && point.x() >= width() - kEdge ? -1 : index;
}

bool TabStrip::PointInTabHeader(const QPoint& global) const {
  return isVisible() && rect().contains(mapFromGlobal(global));
}

// Painting

void TabStrip::PaintTab(QPainter& painter, int index) const {
  const bool current = index == Tabs(side_).current;
  QStyleOptionTab option;
  option.initFrom(this);
  option.rect = TabRect(index);
  option.documentMode = true;
  option.state.setFlag(QStyle::State_MouseOver, index == hovered_);
  option.state.setFlag(QStyle::State_Selected, current);
  const bool first = rects_[index].x == 0;
  const bool last = index + 1 == std::ssize(rects_) || rects_[index + 1].x == 0;
  option.position = first && last ? QStyleOptionTab::OnlyOneTab
                    : first       ? QStyleOptionTab::Beginning
                    : last        ? QStyleOptionTab::End
                                  : QStyleOptionTab::Middle;
  painter.drawPixmap(option.rect.topLeft(), ShapeOf(option, *this));

  QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
  if (current) painter.fillRect(option.rect.x() + 1, option.rect.y(), option.rect.width() - 2, 2, accent);
  accent.setAlpha(dragging_ ? 90 : 28);
  if (index == hovered_ && !current) painter.fillRect(option.rect.adjusted(1, 3, -1, 0), accent);

  QColor ink = palette().color(QPalette::WindowText);
  if (!current) ink.setAlpha(190);
  painter.setPen(ink);
  const QRect place = option.rect.adjusted(3, 2, -3, 0);
  const bool fits = fontMetrics().horizontalAdvance(texts_[index]) <= place.width();
  painter.drawText(place, Qt::TextSingleLine | Qt::AlignVCenter | (fits ? Qt::AlignHCenter : Qt::AlignLeft),
                   texts_[index]);
}

void TabStrip::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setClipRect(0, 0, Room(), height());
  const int current = Tabs(side_).current;
  for (int i = 0; i < std::ssize(rects_); ++i)
    if (i != current && TabRect(i).intersects(rect())) PaintTab(painter, i);
  if (current < std::ssize(rects_)) PaintTab(painter, current);
}

void TabStrip::SetHovered(int index) {
  if (std::exchange(hovered_, index) != index) update();
}

bool TabStrip::event(QEvent* event) {
  if (event->type() == QEvent::Resize || event->type() == QEvent::FontChange) Arrange();
  if (event->type() == QEvent::Leave) SetHovered(-1);
  if (event->type() != QEvent::ToolTip || !CurrentSettings()->fileTipWindows) return QWidget::event(event);
  const auto* help = static_cast<QHelpEvent*>(event);
  const int index = TabAt(help->pos());
  const QString hint = ToQt(GetDirTabHint(side_, index));
  if (!hint.isEmpty()) QToolTip::showText(help->globalPos(), hint, this, TabRect(index));
  return true;
}

// The mouse

void TabStrip::mousePressEvent(QMouseEvent* event) {
  if (dragging_) return;
  pressed_ = TabAt(event->pos());
  pressedAt_ = event->pos();
  if (pressed_ < 0 || event->button() != Qt::LeftButton || (event->modifiers() & Qt::ControlModifier)) return;
  if (CurrentSettings()->tabs.activateTarget) OnActivate();
  SelectTab(side_, pressed_);
}

void TabStrip::mouseMoveEvent(QMouseEvent* event) {
  const QPoint moved = event->pos() - pressedAt_;
  const bool far = std::max(std::abs(moved.x()), std::abs(moved.y())) > kDragDistance;
  if (!dragging_ && pressed_ >= 0 && event->buttons() == Qt::LeftButton && far) {
    dragging_ = true;
    qApp->installEventFilter(this);  // for Esc
  }
  SetHovered(TabAt(event->pos()));
  if (dragging_) Drag(event->globalPosition().toPoint());
}

void TabStrip::mouseReleaseEvent(QMouseEvent* event) {
  if (dragging_) {
    if (event->button() == Qt::LeftButton) Drop(event->globalPosition().toPoint());
    return;
  }
  const int index = std::exchange(pressed_, -1);
  if (index < 0 || index != TabAt(event->pos())) return;
  const bool left = event->button() == Qt::LeftButton, ctrl = event->modifiers() & Qt::ControlModifier;
  if (event->button() == Qt::RightButton) return OnMenu(index);
  if (event->button() == Qt::MiddleButton || (left && ctrl)) CloseDirTab(side_, index);
  if (left && CurrentSettings()->tabs.activateTarget) OnActivate();
}

void TabStrip::mouseDoubleClickEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return mousePressEvent(event);
  if (!CurrentSettings()->tabs.closeOnDoubleClick) return OnActivate();
  // The first click may have scrolled another tab under the pointer.
  if (TabAt(event->pos()) == Tabs(side_).current) CloseDirTab(side_, Tabs(side_).current);
}

void TabStrip::wheelEvent(QWheelEvent* event) {
  ScrollTo(offset_ - (event->angleDelta().x() + event->angleDelta().y()) / 2);
  SetHovered(TabAt(event->position().toPoint()));
}

// Dragging a tab

std::optional<int> TabStrip::PositionOnOtherSide(const QPoint& global) const {
  const TabList& list = Tabs(side_);
  return list.Has(pressed_) && !list.tabs[pressed_].HoldsResults() ? OtherSideAt(global) : std::nullopt;
}

void TabStrip::Drag(const QPoint& global) {
  setCursor(PositionOnOtherSide(global) ? Qt::DragCopyCursor
            : hovered_ >= 0             ? Qt::ClosedHandCursor
                                        : Qt::ForbiddenCursor);
}

void TabStrip::Drop(const QPoint& global) {
  const int from = pressed_;
  const std::optional<int> position = PositionOnOtherSide(global);
  EndDrag();
  if (position)
    CopyTabToOtherSide(side_, from, false, *position);
  else
    MoveTab(side_, from, TabAtPoint(global));
}

void TabStrip::EndDrag() {
  dragging_ = false;
  pressed_ = -1;
  qApp->removeEventFilter(this);
  unsetCursor();
  update();
}

bool TabStrip::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::WindowDeactivate) EndDrag();
  if (event->type() != QEvent::KeyPress) return false;
  if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) EndDrag();
  return true;
}
