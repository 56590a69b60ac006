// Small controls with a behaviour of their own. Lists stand in list_control.h.
#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QFrame>
#include <QLineEdit>
#include <QProgressBar>
#include <QToolButton>
#include <functional>
#include <string>
#include <string_view>

// A button for bars. Flat ones show their frame only under the mouse. It never takes the focus.
class FlatButton : public QToolButton {
 public:
  explicit FlatButton(QWidget* parent = nullptr, bool flat = true);
  void SetFlat(bool flat) { setAutoRaise(flat); }
};

// Why the in-place editor is left: it has lost the focus, or this key was pressed.
enum class LeaveReason {
  Focus = 0,
  Left,
  Right,
  Up,
  Down,
  Tab,
  ShiftTab,
  Enter,
  Esc,
  PageUp,
  PageDown,
  CtrlHome,
  CtrlEnd
};
constexpr bool IsArrow(LeaveReason reason) {
  return reason >= LeaveReason::Left && reason <= LeaveReason::Down;
}

// The editor in a list. Created invisible; leaves by a key of the table or by losing the focus, when the
// handler agrees. Losing the focus counts for nothing while the handler runs: it may show a question.
class InEdit : public QLineEdit {
 public:
  explicit InEdit(QWidget* parent);
  std::function<bool(LeaveReason reason, const std::string& text)> OnGoingOff;
  void Open(const QRect& place, std::string_view text);  // all selected, with the focus
  bool Editing() const { return editing_; }
  void Cancel();  // as Esc does

 protected:
  bool event(QEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;

 private:
  bool TryLeave(LeaveReason reason);
  bool editing_ = false, asking_ = false;
};

// The tip over a name that does not fit in its list. The mouse goes through it to the list.
class ListTip : public QFrame {
 public:
  explicit ListTip(QWidget* list);
  enum class Align { Left, Center, Right };
  // Global coordinates; X is the tip's left edge, middle or right edge.
  void ShowText(std::string_view text, int x, int top, Align align = Align::Left, bool multiLine = false);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QString text_;
  bool multiLine_ = false;
};

// A combo box that tells when its list closes and when the right mouse button is let go.
class ComboBox : public QComboBox {
 public:
  explicit ComboBox(QWidget* parent = nullptr);
  std::function<void()> OnCloseUp;  // the list was closed, whether or not it changed anything
  std::function<void(const QPoint& global)> OnRightButtonUp;

 protected:
  void hidePopup() override;
  void mouseReleaseEvent(QMouseEvent* event) override;
};
// For typing anything: nothing is completed, and what is typed becomes no item.
void MakeEditable(QComboBox& box);

// Shows a line of plain text, or whatever OnPaint draws.
class PaintPanel : public QFrame {
 public:
  explicit PaintPanel(QWidget* parent = nullptr);
  std::function<bool(QPainter& painter, const QRect& exposed)> OnPaint;  // true: nothing else is drawn
  void SetText(std::string_view text);
  std::string Text() const;
  void SetAlignment(Qt::Alignment alignment);

 protected:
  void paintEvent(QPaintEvent* event) override;
  QSize sizeHint() const override;

 private:
  QString text_;
  Qt::Alignment alignment_ = Qt::AlignLeft;
};

// Unchecked, checked, grayed (only when it is tristate), and around again.
class CheckBox : public QCheckBox {
 public:
  using QCheckBox::QCheckBox;

 protected:
  void nextCheckState() override;
};

// A progress bar from 0 to 100.
class PercentBar : public QProgressBar {
 public:
  explicit PercentBar(QWidget* parent = nullptr);
  void SetPercent(int percent);  // clamped
};
