#include "platform/process/password_terminal.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/paths.h"

PasswordTerminal::~PasswordTerminal() {
  for (const int end : {ours_, programs_})
    if (end >= 0) close(end);
}

IoError PasswordTerminal::Open() {
  char name[64];
  ours_ = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC | O_NONBLOCK);
  if (ours_ < 0 || unlockpt(ours_) != 0 || ptsname_r(ours_, name, sizeof name) != 0) return io::kNoMemory;
  programs_ = open(name, O_RDWR | O_NOCTTY | O_CLOEXEC);
  if (programs_ < 0) return io::kNoMemory;
  path_ = ProgramPath(name);
  // Most programs turn the echo off before they ask, and drop what was typed earlier; IsAsked waits for that.
  // ARJ leaves the echo on and just reads, when packing even twice, so the password is typed ahead for it.
  Type();
  Type();
  return 0;
}

// A program that waits for a password has turned the echo off and read all that was typed.
bool PasswordTerminal::IsAsked() const {
  termios mode;
  int unread = 0;
  return tcgetattr(programs_, &mode) == 0 && !(mode.c_lflag & ECHO) &&
         ioctl(programs_, FIONREAD, &unread) == 0 && unread == 0;
}

void PasswordTerminal::Type() {
  // On an error the terminal's buffer is full: the program has not read the earlier ones.
  if (write(ours_, answer_.data(), answer_.size()) < 0) return;
}

void PasswordTerminal::Serve(const Process& process) {
  constexpr int kLookMs = 20;
  char said[4096];
  while (process.Running()) {
    pollfd output{ours_, POLLIN, 0};
    poll(&output, 1, kLookMs);
    while (read(ours_, said, sizeof said) > 0) continue;
    if (IsAsked()) Type();
  }
}
