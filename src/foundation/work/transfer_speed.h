// How fast a transfer is, and how to keep it below a limit.
#pragma once

#include <array>
#include <cstdint>
#include <stop_token>

// The rate between the newest and the oldest of the last samples.
class TSpeedMeter {
 public:
  explicit TSpeedMeter(int ringSize = 10);   // 1 to 10 samples
  std::int64_t Add(std::int64_t bytesDone);  // bytes per second; 0 until there are two samples
  void Shift(std::int64_t delta);  // the count goes on from another number, for example after a resume

 private:
  struct Sample {
    std::int64_t bytes, time;
  };
  std::array<Sample, 10> samples_{};
  int ringSize_, held_ = 0, current_ = 0;
};

// Sleeps between blocks so that a transfer stays at its limit.
class TSpeedLimiter {
 public:
  // After each block. A limit of 0 or less is none; `speed` is the meter's rate.
  void Throttle(std::int64_t limit, std::int64_t block, std::int64_t speed, std::stop_token stop = {});

 private:
  std::int64_t blocksPerSleep_ = 0, blocks_ = 0, lastLimit_ = -1;
  int lastCorrection_ = 0;
};
