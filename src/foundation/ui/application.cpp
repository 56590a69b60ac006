#include "foundation/ui/application.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QProxyStyle>
#include <QPushButton>
#include <QStyleOption>
#include <QTimer>
#include <QWindow>
#include <atomic>

#include "foundation/controls/key_state.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/cancelled_text.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/latin_shortcuts.h"
#include "foundation/ui/message_box.h"
#include "foundation/ui/missed_focus.h"
#include "foundation/ui/shades.h"
#include "foundation/ui/translate.h"

namespace {

std::atomic<bool> woken = false;

void WakeUp() {
  if (!woken.exchange(true))
    QMetaObject::invokeMethod(
        qApp, [] { Application::Deliver(); }, Qt::QueuedConnection);
}

// Tells Keys() what is held down. Windows hand their events on to their widgets, so only the window's one
// counts.
void NoteInput(const QObject* receiver, QEvent* event) {
  switch (event->type()) {
    case QEvent::ApplicationStateChange:
      if (QGuiApplication::applicationState() != Qt::ApplicationActive) Keys().Clear();
      return;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
      if (receiver->isWindowType()) break;
      return;
    default:
      return;
  }
  auto held = HeldKeys(static_cast<QInputEvent*>(event)->modifiers());
  if (event->type() == QEvent::KeyPress) {
    Keys().KeyDown(VirtualKey(*static_cast<QKeyEvent*>(event)), held);
  } else if (event->type() == QEvent::KeyRelease) {
    auto& key = *static_cast<QKeyEvent*>(event);
    Keys().KeyUp(VirtualKey(key), held, key.isAutoRepeat());
  } else if (event->type() == QEvent::MouseButtonRelease) {
    Keys().ButtonUp(ButtonOf(*static_cast<QMouseEvent*>(event)), held);
  } else {
    Keys().ButtonDown(ButtonOf(*static_cast<QMouseEvent*>(event)), held);
  }
}

// Qt guesses whether a label's text is HTML ("<b>.txt"). A file name never is.
void ShowPlainText(QObject* receiver) {
  auto* label = qobject_cast<QLabel*>(receiver);
  if (label && label->textFormat() == Qt::AutoText) label->setTextFormat(Qt::PlainText);
}

// Entries of menus as they come and change, buttons and groups before they are first shown.
void ShowInOwnDirection(QObject* receiver, const QEvent* event) {
  if (!QGuiApplication::isRightToLeft()) return;
  if (event->type() == QEvent::ActionAdded || event->type() == QEvent::ActionChanged) {
    QAction* entry = static_cast<const QActionEvent*>(event)->action();
    entry->setText(InOwnDirection(entry->text()));
  } else if (event->type() == QEvent::Polish) {
    if (auto* button = qobject_cast<QAbstractButton*>(receiver))
      button->setText(InOwnDirection(button->text()));
    else if (auto* group = qobject_cast<QGroupBox*>(receiver))
      group->setTitle(InOwnDirection(group->title()));
  }
}

// QLineEdit inserts the letter of Alt+letter when no control has it as its access key. This event is dropped.
// In the main window the key table decides, but not while a name is edited in its row.
bool IsAltLetterForLine(QObject* receiver, const QEvent* event) {
  if (event->type() != QEvent::KeyPress) return false;
  const auto& key = *static_cast<const QKeyEvent*>(event);
  if (!HeldKeys(key.modifiers()).alt || key.text().isEmpty() || !key.text()[0].isPrint()) return false;
  const auto* widget = qobject_cast<QWidget*>(receiver);
  return widget && widget->testAttribute(Qt::WA_InputMethodEnabled) && !widget->isWindow() &&
         (widget->window() != MainWindow() || dynamic_cast<const InEdit*>(widget));
}

// On GNOME and Xfce, Enter presses whatever button has the keyboard, opens the list of a drop-down, and
// groups take it, too. Here check boxes, radio buttons, other switches, drop-downs and groups leave it to the
// dialog, which presses the highlighted button.
bool IsEnterForDialog(const QObject* receiver, const QEvent* event) {
  if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
  const int key = static_cast<const QKeyEvent*>(event)->key();
  if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
  const auto* button = qobject_cast<const QAbstractButton*>(receiver);
  const bool isSwitch = button && button->isCheckable() && !qobject_cast<const QPushButton*>(button);
  const auto* box = qobject_cast<const QComboBox*>(receiver);
  const bool isDropDown = box && !box->isEditable() && qobject_cast<const QDialog*>(box->window());
  return isSwitch || isDropDown || qobject_cast<const QGroupBox*>(receiver);
}

// Shows the box without waiting: a text may be missing in a worker or while something is painted.
void ShowMissingText(const std::string& message) {
  QMetaObject::invokeMethod(
      qApp,
      [message] {
        Dialog* box = MakeBox({.text = message, .caption = "Debug", .icon = BoxIcon::Warning});
        ShowFormLater(box, QApplication::activeWindow(), [](int) {});
      },
      Qt::QueuedConnection);
}

// Some window managers give the keyboard to a window that a dialog blocks. This passes it on to the dialog.
// It is called with a delay: a dialog that is just closing must not get it.
void FocusTheDialog() {
  QWidget* active = QApplication::activeWindow();
  if (active && DialogIsOpenOver(active)) TopmostDialog(active)->activateWindow();
}

// The desktop's style, but for two things.
class ProgramStyle : public QProxyStyle {
 public:
  // Every menu bar loads this one when it is made, though few ever show it: the first icon brings in all
  // image plug-ins, and each start would wait for them.
  QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override {
    return icon == SP_ToolBarHorizontalExtensionButton ? QIcon()
                                                       : QProxyStyle::standardIcon(icon, option, widget);
  }
  // In dark colours a button that stays down hardly differs from the others.
  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    if (element != PE_PanelButtonTool || !(option->state & State_On)) return;
    const QColor highlight = option->palette.color(QPalette::Highlight);
    painter->setPen(highlight);
    painter->setBrush(Faint(highlight, 70));
    painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
  }
};

}  // namespace

Application::Application(int& argc, char** argv) : QApplication(argc, argv) {
  setStyle(new ProgramStyle);
  installEventFilter(this);
  constexpr int kSettled = 300;  // milliseconds
  connect(this, &QGuiApplication::focusWindowChanged, this,
          [this] { QTimer::singleShot(kSettled, this, FocusTheDialog); });
  new MissedFocus(this);
  new CancelledText(this);
  SetMissingTextReport(ShowMissingText);
  setQuitOnLastWindowClosed(false);  // the main window may be hidden in the tray
  SetMessageReceiver([this](const Message& message) { Receive(message); }, WakeUp);
}

Application::~Application() {
  SetMessageReceiver(nullptr, nullptr);
  SetMissingTextReport(nullptr);
}

bool Application::notify(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::Polish) ShowPlainText(receiver);
  ShowInOwnDirection(receiver, event);
  if (PressedAsLatinLetter(receiver, event)) return true;
  NoteInput(receiver, event);
  if (IsAltLetterForLine(receiver, event)) receiver = static_cast<QWidget*>(receiver)->window();
  try {
    return QApplication::notify(receiver, event);
  } catch (const std::exception& exception) {
    if (OnException) OnException(&exception);
  } catch (...) {
    if (OnException) OnException(nullptr);
  }
  return false;
}

// A key that is ignored goes on to the parent.
bool Application::eventFilter(QObject* receiver, QEvent* event) {
  if (!IsEnterForDialog(receiver, event)) return false;
  event->ignore();
  return true;
}

void Application::Deliver() {
  woken = false;
  if (!Awaiting()) DeliverMessages();  // the end of waiting calls this again
}

void Application::Receive(const Message& message) {
  // Closes the windows of finished operations first: a panel is not read again while one is open.
  if (message.id == UM_WORKERSTATE) CloseFinishedProgress();
  if (OnMessage) OnMessage(message);
}
