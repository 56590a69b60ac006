#include "viewer/views/ui/view.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

#include "foundation/ui/keys.h"
#include "viewer/ui/fonts_and_colors.h"

namespace viewer {

View::View(QWidget* pane) : QAbstractScrollArea(pane) {
  setFrameShape(QFrame::NoFrame);
  setLayoutDirection(Qt::LeftToRight);
}

void View::Release() {
  OnPercent = [](int) {};
  OnEnded = [] {};
}

void View::TellEnded() {
  const auto ended = OnEnded;  // the next file releases this view
  ended();
}

void View::ScrollArea(QAbstractScrollArea& area, Action step) {
  constexpr std::pair<Action, QScrollBar::SliderAction> kMoves[] = {
      {Action::LineUp, QScrollBar::SliderSingleStepSub}, {Action::LineDown, QScrollBar::SliderSingleStepAdd},
      {Action::PageUp, QScrollBar::SliderPageStepSub},   {Action::PageDown, QScrollBar::SliderPageStepAdd},
      {Action::Top, QScrollBar::SliderToMinimum},        {Action::Bottom, QScrollBar::SliderToMaximum},
      {Action::Left, QScrollBar::SliderPageStepSub},     {Action::Right, QScrollBar::SliderPageStepAdd}};
  QScrollBar* bar =
      step == Action::Left || step == Action::Right ? area.horizontalScrollBar() : area.verticalScrollBar();
  for (const auto& [action, move] : kMoves)
    if (action == step) bar->triggerAction(move);
}

void View::FillWith(QWidget* inner, bool foreign) {
  inner_ = inner;
  inner->setGeometry(viewport()->rect());
  inner->show();
  setFocusProxy(inner);
  if (foreign) inner->installEventFilter(this);
}

void View::keyPressEvent(QKeyEvent* event) {
  event->ignore();
}

void View::paintEvent(QPaintEvent* event) {
  QPainter(viewport()).fillRect(event->rect(), Colors().back);
}

void View::resizeEvent(QResizeEvent*) {
  if (inner_) inner_->setGeometry(viewport()->rect());
}

// Posted, because such a key may destroy the widget that got it.
bool View::eventFilter(QObject* object, QEvent* event) {
  if (object != inner_ || event->type() != QEvent::KeyPress)
    return QAbstractScrollArea::eventFilter(object, event);
  const auto& key = *static_cast<QKeyEvent*>(event);
  if (!IsViewerKey(VirtualKey(key), HeldKeys(key.modifiers()))) return false;
  QCoreApplication::postEvent(parentWidget(),
                              new QKeyEvent(key.type(), key.key(), key.modifiers(), key.nativeScanCode(),
                                            key.nativeVirtualKey(), key.nativeModifiers(), key.text()));
  return true;
}

}  // namespace viewer
