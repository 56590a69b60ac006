#include "platform/process/termination.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <thread>
#include <utility>

namespace {

int writeEnd = -1;

void Asked(int) {
  const char byte = 0;
  [[maybe_unused]] const auto written = write(writeEnd, &byte, 1);
}

}  // namespace

void OnTermination(std::function<void()> asked) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return;
  writeEnd = ends[1];
  std::thread([readEnd = ends[0], asked = std::move(asked)] {
    char byte;
    while (read(readEnd, &byte, 1) == 1) asked();
  }).detach();
  struct sigaction action = {};
  action.sa_handler = Asked;
  action.sa_flags = SA_RESTART;
  for (const int signal : {SIGTERM, SIGHUP, SIGINT}) sigaction(signal, &action, nullptr);
}

void EndProcess(int code) {
  _exit(code);
}

// exit() runs its handlers in the reverse order of their registration, and destructors of statics are such
// handlers. Registered last, this one runs first and ends the process.
void KeepStaticsAtExit(void (*last)()) {
  const auto end = [](int code, void* call) {
    if (call) reinterpret_cast<void (*)()>(call)();
    std::fflush(nullptr);
    EndProcess(code);
  };
  on_exit(end, reinterpret_cast<void*>(last));
}
