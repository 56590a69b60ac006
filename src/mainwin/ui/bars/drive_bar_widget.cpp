#include "mainwin/ui/bars/drive_bar_widget.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <utility>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/qt_rect.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/open_connections.h"
#include "panels/ui/drawn_icons.h"
#include "platform/paths.h"

namespace {

constexpr int kLeastHeight = 20, kMoreThanText = 5;
constexpr int kDriveTips = 2;  // bit of the setting `tips`

const char* NameOfGlyph(DriveGlyph kind) {
  switch (kind) {
    case DriveGlyph::Removable:
      return "diskremove";
    case DriveGlyph::Fixed:
      return "diskhdd";
    case DriveGlyph::Network:
      return "disknet";
    case DriveGlyph::Cd:
      return "diskcdrom";
    case DriveGlyph::Ram:
      return "diskram";
    case DriveGlyph::Neighborhood:
      return "disknethood";
    case DriveGlyph::Connection:
      return "diskftp";
    case DriveGlyph::Unavailable:
      return "disknetX";
  }
  return "";
}

// The user may have a folder with pictures of his own.
QIcon GlyphOf(DriveGlyph kind, const std::string& folder) {
  if (!folder.empty()) {
    const QString start = ToQt(HostPath(AddBackslash(folder) + NameOfGlyph(kind)));
    for (const char* ending : {".svg", ".png", ".bmp"})
      if (const QPixmap picture(start + ending); !picture.isNull()) return picture;
  }
  return DriveIcon(kind);
}

// An engraved line.
void PaintLine(QPainter& painter, const QPalette& colors, const QRect& place) {
  const bool upright = place.height() > place.width();
  const QPoint next = upright ? QPoint(1, 0) : QPoint(0, 1);
  painter.fillRect(place, colors.color(QPalette::Mid));
  painter.fillRect(place.translated(next), colors.color(QPalette::Light));
}

}  // namespace

TDrivePanel::TDrivePanel(QWidget* parent) : QWidget(parent), info_(new PaintPanel(this)) {
  root_ = MakeButton("\\", '\\');
  parent_ = MakeButton("..", '.');
  setLayoutDirection(Qt::LeftToRight);
  SetFlat(true);
}

FlatButton* TDrivePanel::MakeButton(const QString& text, char drive) {
  auto* button = new FlatButton(this, flat_);
  button->setText(text);
  connect(button, &QToolButton::clicked, this, [this, drive] {
    SetActiveDrive(active_);  // the click has turned the button over
    Report([this, drive, held = HeldKeys(QGuiApplication::keyboardModifiers())] {
      if (OnDriveClick) OnDriveClick(drive, held);
    });
  });
  return button;
}

// After the click: while a menu is open or a folder is read, the drives can change, and their buttons go.
void TDrivePanel::Report(std::function<void()> click) {
  QMetaObject::invokeMethod(this, std::move(click), Qt::QueuedConnection);
}

void TDrivePanel::ShowDrives(bool showInfo) {
  std::vector<DriveButton> drives = DriveButtons(Drives(), ConnectionButtons());
  if (drives == drives_ && showInfo == showInfo_ && !buttons_.empty()) return;
  drives_ = std::move(drives);
  showInfo_ = showInfo;
  MakeButtons();
  ArrangeButtons(width());
}

void TDrivePanel::MakeButtons() {
  qDeleteAll(std::exchange(buttons_, {}));
  const std::string folder = ExpandPercentVars(MainSettings().Get("Configuration", "DriveLib"));
  for (const DriveButton& drive : drives_) {
    const bool network = drive.kind == DriveGlyph::Neighborhood;
    FlatButton* button =
        MakeButton(QString(QChar(drive.character)), network ? kNetworkButton : drive.character);
    button->setIcon(GlyphOf(drive.kind, folder));
    button->setIconSize({16, 16});
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    button->setCheckable(true);
    button->setToolTip(ToQt(drive.hint));
    button->installEventFilter(this);
    button->show();
    buttons_.push_back(button);
  }
  for (QWidget* part : std::initializer_list<QWidget*>{root_, parent_, info_}) part->setVisible(showInfo_);
  SetActiveDrive(active_);
}

DriveBarParts TDrivePanel::Parts() const {
  return {.buttons = static_cast<int>(buttons_.size()),
          .rowHeight = std::max(fontMetrics().height() + kMoreThanText, kLeastHeight),
          .showInfo = showInfo_,
          .flat = flat_};
}

int TDrivePanel::ArrangeButtons(int width) {
  const DriveBarRects rects = ArrangeDriveBar(Parts(), width);
  for (std::size_t i = 0; i < buttons_.size(); ++i) buttons_[i]->setGeometry(ToQt(rects.buttons[i]));
  root_->setGeometry(ToQt(rects.root));
  parent_->setGeometry(ToQt(rects.parent));
  info_->setGeometry(ToQt(rects.info));
  update();
  return rects.height;
}

void TDrivePanel::SetFlat(bool flat) {
  flat_ = flat;
  for (FlatButton* button : buttons_) button->SetFlat(flat);
  root_->SetFlat(flat);
  parent_->SetFlat(flat);
  info_->setFrameStyle(flat ? int(QFrame::NoFrame) : QFrame::Panel | QFrame::Sunken);
  ArrangeButtons(width());
}

void TDrivePanel::SetActiveDrive(char drive) {
  active_ = drive >= 'A' && drive <= 'Z' ? static_cast<char>(drive - 'A' + 'a') : drive;
  for (std::size_t i = 0; i < buttons_.size(); ++i) buttons_[i]->setChecked(drives_[i].character == active_);
}

char TDrivePanel::DriveAtPoint(const QPoint& point) {
  char found = 0;
  for (std::size_t i = 0; i < buttons_.size(); ++i) {
    const bool under = buttons_[i]->geometry().contains(point);
    if (under) found = drives_[i].character;
    if (buttons_[i]->testAttribute(Qt::WA_UnderMouse) == under) continue;
    buttons_[i]->setAttribute(Qt::WA_UnderMouse, under);
    buttons_[i]->update();
  }
  return found;
}

void TDrivePanel::resizeEvent(QResizeEvent* event) {
  QWidget::resizeEvent(event);
  ArrangeButtons(width());
}

void TDrivePanel::changeEvent(QEvent* event) {
  QWidget::changeEvent(event);
  if (event->type() == QEvent::FontChange) ArrangeButtons(width());
}

void TDrivePanel::paintEvent(QPaintEvent*) {
  if (!flat_) return;
  QPainter painter(this);
  const auto beside = [&](int x, const QWidget* button) {
    const int top = std::max(button->y(), 2);
    PaintLine(painter, palette(), {x, top, 1, button->height() - 4});
  };
  if (showInfo_) {
    if (root_->x() > 2) beside(root_->x() - 2, root_);
    beside(root_->geometry().right() + 1, root_);
    beside(parent_->geometry().right() + 1, parent_);
  }
  PaintLine(painter, palette(), {0, height() - 2, width(), 1});
}

bool TDrivePanel::eventFilter(QObject* object, QEvent* event) {
  if (event->type() == QEvent::ToolTip) return !(CurrentSettings()->tips & kDriveTips);
  if (event->type() != QEvent::MouseButtonPress) return false;
  const auto& press = static_cast<QMouseEvent&>(*event);
  const auto button = std::find(buttons_.begin(), buttons_.end(), object);
  if (press.button() != Qt::RightButton || button == buttons_.end()) return false;
  const DriveButton& drive = drives_[static_cast<std::size_t>(button - buttons_.begin())];
  const bool hasMenu = drive.kind != DriveGlyph::Neighborhood;
  if (!hasMenu) return true;
  Report([this, character = drive.character, at = press.globalPosition().toPoint()] {
    if (OnDriveRightClick) OnDriveRightClick(character, at);
  });
  return true;
}
