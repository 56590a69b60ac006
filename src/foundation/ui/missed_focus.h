// A workaround for Qt 6.4 on X11. When a window gets the keyboard while a dialog blocks it, Qt counts on the
// dialog taking it. When the dialog closes before that, as the log of a quick connect does, no further event
// comes: the window looks active, but none of its widgets gets a key. The same happens when Qt has made a
// short-lived dialog active that the keyboard never reached. This object makes the window active that really
// has the keyboard.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QTimer>
#include <cstdint>

class MissedFocus : public QObject, public QAbstractNativeEventFilter {
 public:
  explicit MissedFocus(QObject* parent);
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;

 private:
  void Check();

  std::uint32_t focused_ = 0;  // the window that has the keyboard, as the X server says; 0: none of ours
  QTimer timer_;
};
