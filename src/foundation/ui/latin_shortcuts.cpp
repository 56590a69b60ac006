#include "foundation/ui/latin_shortcuts.h"

#include <QAction>
#include <QApplication>
#include <QMenu>
#include <algorithm>

#include "foundation/ui/keys.h"

QT_BEGIN_NAMESPACE
// Offers a key to all shortcuts. Qt's library for tests presses keys with it.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* window, ulong timestamp, int key,
                                               Qt::KeyboardModifiers modifiers, const QString& text,
                                               bool repeated, ushort count);
QT_END_NAMESPACE

namespace {

bool HasLetter(const QMenu& menu, const QString& typed) {
  const auto entries = menu.actions();
  return std::any_of(entries.begin(), entries.end(), [&](const QAction* entry) {
    return !typed.isEmpty() && entry->text().contains("&" + typed, Qt::CaseInsensitive);
  });
}

}  // namespace

bool PressedAsLatinLetter(QObject* receiver, QEvent* event) {
  if (event->type() != QEvent::KeyPress || !receiver->isWindowType()) return false;
  const auto& key = *static_cast<const QKeyEvent*>(event);
  const int letter = LatinLetter(key);
  const Modifiers held = HeldKeys(key.modifiers());
  const auto* menu = qobject_cast<const QMenu*>(QApplication::activePopupWidget());
  if (letter == 0 || (menu ? HasLetter(*menu, key.text()) : !held.ctrl && !held.alt)) return false;

  const QString text = menu ? QString(QChar(letter)) : key.text();
  if (!menu && qt_sendShortcutOverrideEvent(receiver, key.timestamp(), letter, key.modifiers(), text,
                                            key.isAutoRepeat(), 1))
    return true;
  QKeyEvent latin(key.type(), letter, key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                  key.nativeModifiers(), text, key.isAutoRepeat());
  latin.setTimestamp(key.timestamp());
  QApplication::sendEvent(receiver, &latin);
  event->setAccepted(latin.isAccepted());
  return true;
}
