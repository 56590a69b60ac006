// For programs that run the whole of Zarvane inside themselves and look at it: the walk and the benchmark.
#pragma once

#include <QApplication>

int ZarvaneMain(int argc, char** argv);  // main() of the program, under this name

// From another thread: runs `look` in the thread of the windows and returns its answer.
template <class Look>
auto InWindow(Look look) {
  decltype(look()) result{};
  QMetaObject::invokeMethod(
      qApp, [&] { result = look(); }, Qt::BlockingQueuedConnection);
  return result;
}
