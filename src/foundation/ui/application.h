// The application object of every program with windows.
#pragma once

#include <QApplication>
#include <exception>
#include <functional>

#include "foundation/work/messages.h"

class Application : public QApplication {
 public:
  Application(int& argc, char** argv);
  ~Application() override;
  // An exception in a handler ends that handler only; it never crosses the event loop.
  bool notify(QObject* receiver, QEvent* event) override;

  std::function<void(const std::exception*)> OnException;  // nullptr for what is no std::exception
  // Takes the private messages of other threads and subsystems. Set before the first worker starts.
  std::function<void(const Message&)> OnMessage;

  static void Deliver();  // the messages that wait now, unless the program awaits a job

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void Receive(const Message& message);
};
