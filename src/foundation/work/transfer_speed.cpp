#include "foundation/work/transfer_speed.h"

#include <algorithm>
#include <cstdlib>

#include "platform/clock.h"

TSpeedMeter::TSpeedMeter(int ringSize) : ringSize_(std::clamp(ringSize, 1, 10)) {
  samples_[0].time = NowMs();
}

std::int64_t TSpeedMeter::Add(std::int64_t bytesDone) {
  std::int64_t now = NowMs();
  if (now != samples_[current_].time) {
    held_ = std::min(held_ + 1, ringSize_);
    current_ = (current_ + 1) % ringSize_;
    samples_[current_] = {bytesDone, now};
  }
  if (held_ < 2) return 0;
  const Sample& newest = samples_[current_];
  const Sample& oldest = samples_[(current_ - held_ + 1 + ringSize_) % ringSize_];
  double seconds = (newest.time - oldest.time) / 1000.0;
  return seconds > 0 ? static_cast<std::int64_t>((newest.bytes - oldest.bytes) / seconds) : 0;
}

void TSpeedMeter::Shift(std::int64_t delta) {
  for (int i = 0; i < held_; i++) samples_[(current_ - i + ringSize_) % ringSize_].bytes += delta;
}

void TSpeedLimiter::Throttle(std::int64_t limit, std::int64_t block, std::int64_t speed,
                             std::stop_token stop) {
  if (limit <= 0 || block <= 0) return;
  if (limit != lastLimit_) {
    lastLimit_ = limit;
    double blockMs = block * 1000.0 / limit;
    blocksPerSleep_ = blockMs < 100 ? static_cast<std::int64_t>((99 + blockMs) / blockMs) : 1;
    blocks_ = 0;
  }
  if (++blocks_ < blocksPerSleep_) return;
  blocks_ = 0;

  std::int64_t sleep = block * 1000 * blocksPerSleep_ / limit;
  if (speed > 0) {
    std::int64_t off = (speed - limit) / 100;
    int direction = off > 0 ? 1 : -1;
    if (std::abs(off) < 2)
      lastCorrection_ = 0;
    else
      lastCorrection_ = direction * (lastCorrection_ * direction > 0 ? 30 : 5);
    sleep += lastCorrection_;
  }
  if (sleep > 0) Sleep(static_cast<int>(std::min<std::int64_t>(sleep, 1'000'000'000)), stop);
}
