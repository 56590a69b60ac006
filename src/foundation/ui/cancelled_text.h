// A workaround for Qt 6.4 with ibus. Before the focus leaves a control, Qt hands it the text that is being
// composed. It also does so with a text whose composing the user has cancelled, and "´" comes back. This
// object keeps such a text from the control.
#pragma once

#include <QObject>
#include <QString>

class CancelledText : public QObject {
 public:
  explicit CancelledText(QObject* application);
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  QString composed_;  // the last text that was being composed and has not been handed over
  bool shown_ = false, cancelled_ = false;
};
