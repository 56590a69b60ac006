// Measures how fast an operation copies, tells how long it will take, and keeps it below the user's speed
// limit.
#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

#include "foundation/work/transfer_speed.h"

class CopySpeed {
 public:
  std::string caption;     // "Copy:"; without one nothing is shown
  std::int64_t total = 0;  // bytes of the whole operation; 0: not known

  // After each piece: `before` are the bytes of the files already done. Gives the text to show, at most once
  // a second.
  std::optional<std::string> Text(std::int64_t before, std::int64_t fileSize, std::int64_t fileDone);
  // Sleeps until the limit (bytes per second; 0: none) is kept again; ends early when stopped.
  void Throttle(std::int64_t limit, std::int64_t overallDone, std::stop_token stop);
  void Shift(std::int64_t bytes) { meter_.Shift(bytes); }  // bytes that were skipped, not copied

 private:
  TSpeedMeter meter_;
  std::int64_t shownAt_ = -1, timeLeft_ = 0;
  std::int64_t throttledAt_ = -1, throttledBytes_ = 0, owedMs_ = 0;
};
