#include "foundation/ui/cancelled_text.h"

#include <QInputMethodEvent>

CancelledText::CancelledText(QObject* application) : QObject(application) {
  application->installEventFilter(this);
}

// Some input methods hide a text just before they hand it over. It counts as cancelled when the user has gone
// on in between.
bool CancelledText::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
    cancelled_ = !shown_ && !composed_.isEmpty();
  if (event->type() != QEvent::InputMethod) return false;

  const auto& text = static_cast<const QInputMethodEvent&>(*event);
  shown_ = !text.preeditString().isEmpty();
  if (!shown_ && text.commitString().isEmpty()) return false;
  const bool comesBack = cancelled_ && !shown_ && text.commitString() == composed_;
  composed_ = text.preeditString();
  cancelled_ = false;
  return comesBack;
}
