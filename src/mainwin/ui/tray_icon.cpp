#include "mainwin/ui/tray_icon.h"

#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QSystemTrayIcon>
#include <utility>

#include "commands/closing.h"
#include "commands/commands.h"
#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/controls/list_control.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/ui/message_handlers.h"
#include "platform/unicode.h"

namespace {

constexpr int kLongestTip = 63, kWatchMs = 2000, kAppearMs = 200;
constexpr int kTraySizes[] = {16, 22, 24, 32, 48, 64};

QPixmap ProgressPicture(int percent, int size) {
  const QPalette colors = QApplication::palette();
  QPixmap picture(size, size);
  picture.fill(colors.base().color());
  QPainter painter(&picture);
  const QRect all = picture.rect(), bar(0, 0, (1 + percent * 15 / 100) * size / 16, size);
  painter.fillRect(bar, colors.color(QPalette::Active, QPalette::Highlight));
  PaintFrame(painter, all, colors.text());
  QFont font = QApplication::font();
  font.setBold(true);
  font.setPixelSize(size * 10 / 16);
  painter.setFont(font);
  for (const bool onBar : {true, false}) {
    painter.setClipRegion(onBar ? QRegion(bar) : QRegion(all) - bar);
    painter.setPen(colors.color(QPalette::Active, onBar ? QPalette::HighlightedText : QPalette::Text));
    painter.drawText(all, Qt::AlignCenter, QString::number(percent));
  }
  return picture;
}

bool IsQuestionOf(const QWidget& window, const QObject* object) {
  const auto* dialog = dynamic_cast<const Dialog*>(object);
  if (!dialog || IsProgressWindow(dialog)) return false;
  while (object && object != &window) object = object->parent();
  return object != nullptr;
}

}  // namespace

TrayIcon::TrayIcon(QWidget& window) : window_(window) {
  window.installEventFilter(this);
  // Not minimised first: some window managers would bring it back so.
  SetMinimizing([this] {
    if (ShowTrayIcon(); !icon_) window_.showMinimized();
  });
  connect(&watch_, &QTimer::timeout, this, [this] {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) ComeForward(window_);
  });
  appearing_.setSingleShot(true);
  connect(&appearing_, &QTimer::timeout, this, [this] {
    if (switchWindow_) switchWindow_->showMinimized();
  });
}

TrayIcon::~TrayIcon() {
  SetMinimizing({});
}

void TrayIcon::ShowTrayIcon() {
  if (icon_ || Closing() || !CurrentSettings()->trayIcon || !QSystemTrayIcon::isSystemTrayAvailable()) return;
  icon_ = std::make_unique<QSystemTrayIcon>(window_.windowIcon());
  connect(icon_.get(), &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
    if (reason != QSystemTrayIcon::Context) RestoreSoon();
  });
  MakeMenu();
  SetTrayTip({});
  icon_->show();
  window_.hide();
  CreateSwitchWindow();
  qApp->installEventFilter(this);  // for questions
  watch_.start(kWatchMs);
}

void TrayIcon::RemoveTrayIcon() {
  watch_.stop();
  qApp->removeEventFilter(this);
  icon_.reset();
  switchWindow_.reset();
}

void TrayIcon::MakeMenu() {
  constexpr std::pair<int, int> kItems[] = {
      {text::kShellRestore, cm_Restore}, {text::kMaximize, cm_Maximize}, {text::kExit, cm_Exit}};
  menu_ = std::make_unique<QMenu>();
  for (const auto& [text, command] : kItems)
    menu_->addAction(ToQt(LoadLangString(text)), this, [this, command = command] {
      RestoreSoon();
      if (command != cm_Restore) PostToMainWindow({.id = UM_RUNCOMMAND, .a = command});
    });
  icon_->setContextMenu(menu_.get());
}

void TrayIcon::CreateSwitchWindow() {
  constexpr int kSize = 5;
  switchWindow_ = std::make_unique<QWidget>(&window_, Qt::Dialog);
  switchWindow_->setWindowTitle(ToQt(LoadLangString(text::kTitleForSwitching)));
  switchWindow_->setAttribute(Qt::WA_ShowWithoutActivating);
  switchWindow_->resize(kSize, kSize);
  if (!OnWayland()) return switchWindow_->showMinimized();
  switchWindow_->show();
  appearing_.start(kAppearMs);
  settled_.setRemainingTime(5 * kAppearMs);
  appeared_ = false;
}

// Not at once: what has reported it is deleted then.
void TrayIcon::RestoreSoon() {
  QMetaObject::invokeMethod(
      this, [this] { ComeForward(window_); }, Qt::QueuedConnection);
}

void TrayIcon::SetTrayTip(std::string_view text) {
  if (!icon_) return;
  const std::string tip = text.empty() ? FromQt(window_.windowTitle()) : std::string(text);
  icon_->setToolTip(ToQt(ReplaceChar(FirstCharacters(tip, kLongestTip), '\r', " ")));
}

void TrayIcon::ShowTrayProgress(int percent) {
  if (!icon_) return;
  QIcon picture;
  for (const int size : kTraySizes)
    if (percent < 100) picture.addPixmap(ProgressPicture(percent, size));
  icon_->setIcon(picture.isNull() ? window_.windowIcon() : picture);
  if (picture.isNull()) SetTrayTip({});
}

bool TrayIcon::eventFilter(QObject* object, QEvent* event) {
  const QEvent::Type type = event->type();
  if (object == &window_ && (type == QEvent::WindowStateChange || type == QEvent::Show)) {
    const bool minimized = OnWayland() && window_.isMinimized();  // forgotten at once there
    QMetaObject::invokeMethod(
        this,
        [this, minimized] {
          if (window_.isVisible()) minimized || window_.isMinimized() ? ShowTrayIcon() : RemoveTrayIcon();
        },
        Qt::QueuedConnection);
  }
  if (object == switchWindow_.get() && type == QEvent::WindowActivate) {
    if (std::exchange(appeared_, true) && settled_.hasExpired())
      RestoreSoon();
    else if (!appearing_.isActive())
      appearing_.start(kAppearMs);  // so that it can be chosen again
  }
  if (icon_ && type == QEvent::Show && IsQuestionOf(window_, object)) RestoreSoon();
  return false;
}
