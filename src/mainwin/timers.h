// Whatever the main window does later: each timer has a name and one action. One that is started again begins
// anew. The window calls Run when Wait() is over (mainwin/ui/timer_clock.h); tests move the clock.
#pragma once

#include <array>
#include <cstdint>
#include <functional>

enum class WindowTimer {
  EditedCopies,     // looks after copies of packed and remote files that are open in other programs
  PathClick,        // a second slow click on a path edits it
  PathPopup,        // the right button is held on a path
  CheckDrives,      // after something that may have changed them
  FileTip,          // the name under the pointer
  StartedPrograms,  // panels are read again when one has ended
  QuickView,        // shows the entry on which the cursor has come to rest
  Count,
};

class WindowTimers {
 public:
  void SetAction(WindowTimer timer, std::function<void()> run);
  void Start(WindowTimer timer, int ms);
  void Stop(WindowTimer timer);
  bool Pending(WindowTimer timer) const;
  void StopAll();

  int Wait() const;                // milliseconds until Run has something to do; -1: nothing is pending
  void Run();                      // a timer is no longer pending when its action runs
  std::function<void()> onChange;  // Wait() answers something else now

 private:
  struct Entry {
    std::function<void()> run;
    std::int64_t due = -1;
  };
  std::array<Entry, static_cast<int>(WindowTimer::Count)> timers_;
};

WindowTimers& Timers();  // of the main window
