#include "mainwin/input/ui/drive_tip.h"

#include <QAbstractItemView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>

#include "foundation/settings.h"
#include "foundation/ui/controls/drive_box.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/drive_bar_layout.h"
#include "mainwin/open_connections.h"

namespace {

constexpr int kTipsOfDrives = 2;  // bit of Settings::tips
constexpr int kLeastDelay = 50, kMargin = 6;

}  // namespace

TDriveTip::TDriveTip(DriveBox& box) : QFrame(&box, Qt::ToolTip | Qt::WindowTransparentForInput), box_(box) {
  setObjectName("TDriveTip");
  setFrameShape(StyledPanel);
  setBackgroundRole(QPalette::Base);
  delay_.setSingleShot(true);
  connect(&delay_, &QTimer::timeout, this, &TDriveTip::ShowDriveTip);
  box.view()->installEventFilter(this);
  box.view()->window()->installEventFilter(this);
  connect(box.view()->verticalScrollBar(), &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
}

// The list gets the clicks beside it, too.
bool TDriveTip::eventFilter(QObject* object, QEvent* event) {
  if (event->type() == QEvent::MouseButtonPress && object == box_.view()->window()) {
    const QPoint at = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
    if (!isVisible() || !geometry().contains(at)) return false;
    const int y = box_.view()->viewport()->mapFromGlobal(at).y();
    if (const QModelIndex row = box_.view()->indexAt({0, y}); row.isValid()) box_.Choose(row.row());
    return true;
  }
  if (object != box_.view()) return false;
  if (event->type() == QEvent::Show && (CurrentSettings()->tips & kTipsOfDrives))
    delay_.start(std::max(CurrentSettings()->drivetipDelay, kLeastDelay));
  if (event->type() == QEvent::Hide) {
    delay_.stop();
    hide();
  }
  return false;
}

void TDriveTip::ShowDriveTip() {
  const std::vector<DriveButton> drives = DriveButtons(Drives(), ConnectionButtons());
  texts_.clear();
  int width = 0;
  for (int row = 0; row < box_.count(); ++row) {
    const auto drive = std::ranges::find(drives, box_.LetterAt(row), &DriveButton::character);
    texts_ << (drive == drives.end() ? QString() : ToQt(drive->hint));
    width = std::max(width, fontMetrics().horizontalAdvance(texts_.back()));
  }
  if (width == 0) return;
  const QRect list = box_.view()->window()->geometry();
  setGeometry(list.right() + 1, list.top(), width + 2 * kMargin, list.height());
  show();
}

void TDriveTip::paintEvent(QPaintEvent* event) {
  QFrame::paintEvent(event);
  QPainter painter(this);
  painter.setPen(palette().text().color());
  const QAbstractItemView& view = *box_.view();
  const int top = view.viewport()->mapTo(view.window(), QPoint()).y();
  for (int row = 0; row < texts_.size(); ++row) {
    const QRect line = view.visualRect(box_.model()->index(row, 0));
    painter.drawText(kMargin, top + line.y(), width(), line.height(), Qt::AlignVCenter, texts_[row]);
  }
}
