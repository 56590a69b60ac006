#include "foundation/ui/controls/controls.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QToolTip>
#include <algorithm>
#include <utility>

#include "foundation/ui/line_text.h"
#include "foundation/ui/qt_text.h"

FlatButton::FlatButton(QWidget* parent, bool flat) : QToolButton(parent) {
  setFocusPolicy(Qt::NoFocus);
  setAutoRaise(flat);
}

namespace {

// The reason for which a key leaves the editor; Focus for keys that edit.
LeaveReason ReasonOf(const QKeyEvent& event, const QLineEdit& edit) {
  auto held = event.modifiers() & ~Qt::KeypadModifier;
  bool plain = held == Qt::NoModifier, control = held == Qt::ControlModifier;
  bool inText = edit.hasSelectedText();
  switch (event.key()) {
    case Qt::Key_Left:
      return plain && !inText && edit.cursorPosition() == 0 ? LeaveReason::Left : LeaveReason::Focus;
    case Qt::Key_Right:
      return plain && !inText && edit.cursorPosition() == edit.text().size() ? LeaveReason::Right
                                                                             : LeaveReason::Focus;
    case Qt::Key_Home:
      return control ? LeaveReason::CtrlHome : LeaveReason::Focus;
    case Qt::Key_End:
      return control ? LeaveReason::CtrlEnd : LeaveReason::Focus;
    case Qt::Key_Up:
      return LeaveReason::Up;
    case Qt::Key_Down:
      return LeaveReason::Down;
    case Qt::Key_Tab:
      return LeaveReason::Tab;
    case Qt::Key_Backtab:
      return LeaveReason::ShiftTab;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      return LeaveReason::Enter;
    case Qt::Key_Escape:
      return LeaveReason::Esc;
    case Qt::Key_PageUp:
      return LeaveReason::PageUp;
    case Qt::Key_PageDown:
      return LeaveReason::PageDown;
    default:
      return LeaveReason::Focus;
  }
}

}  // namespace

InEdit::InEdit(QWidget* parent) : QLineEdit(parent) {
  hide();
}

void InEdit::Open(const QRect& place, std::string_view text) {
  setGeometry(place);
  SetLineText(*this, text);
  selectAll();
  show();
  raise();
  editing_ = true;
  setFocus();
}

void InEdit::Cancel() {
  if (editing_) TryLeave(LeaveReason::Esc);
}

bool InEdit::event(QEvent* event) {
  if (!editing_) return QLineEdit::event(event);
  // ShortcutOverride comes first. As ordinary keys, Tab would move the focus and Esc end the dialog before
  // the editor sees them.
  if (event->type() == QEvent::ShortcutOverride) {
    event->accept();
    return true;
  }
  if (event->type() == QEvent::KeyPress) {
    auto reason = ReasonOf(*static_cast<QKeyEvent*>(event), *this);
    if (reason != LeaveReason::Focus) {
      if (!TryLeave(reason)) QApplication::beep();
      event->accept();
      return true;
    }
  }
  return QLineEdit::event(event);
}

void InEdit::focusOutEvent(QFocusEvent* event) {
  QLineEdit::focusOutEvent(event);
  if (event->reason() == Qt::PopupFocusReason || !editing_ || asking_) return;
  if (TryLeave(LeaveReason::Focus)) return;
  QApplication::beep();
  setFocus();
}

bool InEdit::TryLeave(LeaveReason reason) {
  if (asking_) return false;
  asking_ = true;
  bool accepted = !OnGoingOff || OnGoingOff(reason, LineText(*this));
  asking_ = false;
  if (!accepted) {
    if (isVisible()) setFocus();
    return false;
  }
  editing_ = false;
  bool focused = hasFocus();
  hide();
  if (focused && reason != LeaveReason::Focus) parentWidget()->setFocus();
  return true;
}

ListTip::ListTip(QWidget* list)
    : QFrame(list, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput |
                       Qt::WindowDoesNotAcceptFocus) {
  setAttribute(Qt::WA_ShowWithoutActivating);
  setAttribute(Qt::WA_TransparentForMouseEvents);
  setFrameStyle(QFrame::Box | QFrame::Plain);
  setPalette(QToolTip::palette());
  setFont(list->font());
}

namespace {

// Breaks lines that are wider than that, as names without blanks may be. False: there are none.
bool BreakAt(QString& text, const QFontMetrics& font, int width) {
  if (font.size(Qt::TextExpandTabs, text).width() <= width) return false;
  const qsizetype most = width / font.maxWidth();
  QStringList lines;
  for (QString line : text.split('\n'))
    for (; !line.isEmpty(); line.remove(0, lines.last().size())) {
      qsizetype fits = std::min(most, line.size());
      while (fits < line.size() && font.horizontalAdvance(line, fits + 1) <= width) ++fits;
      lines += line.first(fits);
    }
  text = lines.join('\n');
  return true;
}

}  // namespace

void ListTip::ShowText(std::string_view text, int x, int top, Align align, bool multiLine) {
  text_ = multiLine ? ShownText(text) : ToQt(text);
  const QRect screen = parentWidget()->screen()->availableGeometry();
  multiLine_ = BreakAt(text_, fontMetrics(), screen.width() - 8) || multiLine;
  QSize size = fontMetrics().size(multiLine_ ? Qt::TextExpandTabs : Qt::TextSingleLine, text_) + QSize(8, 4);
  top = std::max(screen.top(), std::min(top, screen.bottom() + 1 - size.height()));
  int left = align == Align::Left ? x : align == Align::Center ? x - size.width() / 2 : x - size.width();
  left = std::max(screen.left(), std::min(left, screen.right() + 1 - size.width()));
  setGeometry({QPoint(left, top), size});
  show();
  raise();
  update();
}

void ListTip::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), palette().color(QPalette::ToolTipBase));
  drawFrame(&painter);
  painter.setPen(palette().color(QPalette::ToolTipText));
  int flags =
      multiLine_ ? Qt::AlignLeft | Qt::AlignTop | Qt::TextExpandTabs : Qt::AlignCenter | Qt::TextSingleLine;
  painter.drawText(rect().adjusted(4, 2, -4, -2), flags, text_);
}

ComboBox::ComboBox(QWidget* parent) : QComboBox(parent) {}

void ComboBox::hidePopup() {
  bool open = view()->isVisible();
  QComboBox::hidePopup();
  if (open && OnCloseUp) OnCloseUp();
}

void ComboBox::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::RightButton && OnRightButtonUp)
    OnRightButtonUp(event->globalPosition().toPoint());
  QComboBox::mouseReleaseEvent(event);
}

void MakeEditable(QComboBox& box) {
  box.setEditable(true);
  box.setInsertPolicy(QComboBox::NoInsert);
  box.setCompleter(nullptr);
}

PaintPanel::PaintPanel(QWidget* parent) : QFrame(parent) {}

void PaintPanel::SetText(std::string_view text) {
  QString shown = ToQt(text);
  if (shown == text_) return;
  text_ = std::move(shown);
  update();
}

std::string PaintPanel::Text() const {
  return FromQt(text_);
}

void PaintPanel::SetAlignment(Qt::Alignment alignment) {
  alignment_ = alignment;
  update();
}

QSize PaintPanel::sizeHint() const {
  int frame = 2 * frameWidth();
  const int margins = qMax(frame + 2, contentsMargins().top() + contentsMargins().bottom());
  return {fontMetrics().horizontalAdvance(text_) + frame + 2, fontMetrics().height() + margins};
}

void PaintPanel::paintEvent(QPaintEvent* event) {
  QPainter painter(this);
  painter.setLayoutDirection(layoutDirection());
  drawFrame(&painter);
  if (OnPaint && OnPaint(painter, event->rect())) return;
  painter.setPen(palette().color(foregroundRole()));
  const QRect place = contentsRect().adjusted(1, 0, -1, 0);
  const bool fits = text_.contains('\t') || fontMetrics().horizontalAdvance(text_) <= place.width();
  // A path keeps its end, too. Of "5 k of 100 k free" that would leave "5...k free".
  const auto cut = text_.contains('\\') ? Qt::ElideMiddle : Qt::ElideRight;
  painter.drawText(place,
                   static_cast<int>(alignment_ | Qt::AlignVCenter) | Qt::TextSingleLine | Qt::TextExpandTabs,
                   fits ? text_ : fontMetrics().elidedText(text_, cut, place.width()));
}

void CheckBox::nextCheckState() {
  switch (checkState()) {
    case Qt::Unchecked:
      return setCheckState(Qt::Checked);
    case Qt::Checked:
      return setCheckState(isTristate() ? Qt::PartiallyChecked : Qt::Unchecked);
    case Qt::PartiallyChecked:
      return setCheckState(Qt::Unchecked);
  }
}

PercentBar::PercentBar(QWidget* parent) : QProgressBar(parent) {
  setRange(0, 100);
  setValue(0);
  setAlignment(Qt::AlignCenter);
}

void PercentBar::SetPercent(int percent) {
  setValue(std::clamp(percent, 0, 100));
}
