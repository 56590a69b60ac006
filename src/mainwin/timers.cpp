#include "mainwin/timers.h"

#include <algorithm>

#include "platform/clock.h"

void WindowTimers::SetAction(WindowTimer timer, std::function<void()> run) {
  timers_[static_cast<int>(timer)].run = std::move(run);
}

void WindowTimers::Start(WindowTimer timer, int ms) {
  timers_[static_cast<int>(timer)].due = NowMs() + std::max(ms, 0);
  if (onChange) onChange();
}

void WindowTimers::Stop(WindowTimer timer) {
  timers_[static_cast<int>(timer)].due = -1;
}

bool WindowTimers::Pending(WindowTimer timer) const {
  return timers_[static_cast<int>(timer)].due >= 0;
}

void WindowTimers::StopAll() {
  for (Entry& timer : timers_) timer.due = -1;
}

int WindowTimers::Wait() const {
  std::int64_t next = -1;
  for (const Entry& timer : timers_)
    if (timer.due >= 0 && (next < 0 || timer.due < next)) next = timer.due;
  return next < 0 ? -1 : static_cast<int>(std::max<std::int64_t>(next - NowMs(), 0));
}

void WindowTimers::Run() {
  const std::int64_t now = NowMs();
  for (Entry& timer : timers_) {
    if (timer.due < 0 || timer.due > now) continue;
    timer.due = -1;
    if (timer.run) timer.run();
  }
  if (onChange) onChange();
}

WindowTimers& Timers() {
  static WindowTimers timers;
  return timers;
}
