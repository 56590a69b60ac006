// Keeps the screen saver away while the cable works.
#pragma once

#include <QString>

namespace remote::cable {

// While it lives the desktop is asked to hold its screen saver. Where nobody answers, nothing happens.
class ScreenAwake {
 public:
  ScreenAwake();
  ~ScreenAwake();
  ScreenAwake(const ScreenAwake&) = delete;

 private:
  const QString bus_;
};

}  // namespace remote::cable
