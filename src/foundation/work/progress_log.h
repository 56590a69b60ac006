// What a running operation reports line by line, beside its Progress. Any thread may add lines; a window may
// show them (foundation/ui/dialogs/progress_log_window.h).
#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <string_view>

class ProgressLog {
 public:
  void AddProgressLogLine(std::string_view text);      // of very many lines the oldest go
  void ReplaceProgressLogLine(std::string_view text);  // the last one
  void DeleteProgressLogLine();

  struct Lines {
    std::uint64_t change = 0;  // another number after each change
    std::uint64_t gone = 0;    // so many lines went before the first one here
    std::deque<std::string> texts;
  };
  // A copy for whoever last saw `change`. False: nothing is new.
  bool Read(std::uint64_t change, Lines& lines) const;

 private:
  mutable std::mutex mutex_;
  Lines lines_;
};
