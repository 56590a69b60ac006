// A menu bar that shows where the keyboard stands when no menu is open: after Alt alone, or after Esc in a
// menu. Some styles mark only the title of an open menu.
#pragma once

#include <QMenuBar>
#include <QStyleOptionMenuItem>
#include <QToolButton>
#include <functional>

class MenuBar : public QMenuBar {
 public:
  // `leave` gives the keyboard back to the window's contents. Qt 6.4 leaves it with a bar that marks no title
  // any more: after two menus were opened by their letters, one opened by a key was left by the mouse, or a
  // dialog was opened by a menu's letters.
  explicit MenuBar(std::function<void()> leave) : leave_(std::move(leave)) {
    // The button for menus that find no room. The program's style has no icon for it (application.cpp).
    if (auto* more = findChild<QToolButton*>()) more->setArrowType(Qt::DownArrow);
  }

 protected:
  bool event(QEvent* event) override {
    const bool done = QMenuBar::event(event);
    if (IsLeft() && event->type() != QEvent::MetaCall)
      QMetaObject::invokeMethod(
          this,
          [this] {
            if (IsLeft()) leave_();
          },
          Qt::QueuedConnection);
    return done;
  }
  void initStyleOption(QStyleOptionMenuItem* option, const QAction* action) const override {
    QMenuBar::initStyleOption(option, action);
    if (hasFocus() && option->state & QStyle::State_Selected) option->state |= QStyle::State_Sunken;
  }

 private:
  bool IsLeft() const { return hasFocus() && !activeAction(); }

  const std::function<void()> leave_;
};
