// The time, and waiting. Tests replace both, so code that waits uses these and no clock of its own.
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>

std::int64_t NowMs();  // monotonic: a change of the system's clock does not move it
// What a volume would note as the time of a change now: a kernel clock with coarse ticks.
std::int64_t FileTimeNow();
// False when `stop` ended it early.
bool Sleep(int ms, std::stop_token stop = {});

// Tests put their own clock in place; Sleep then moves it on instead of waiting. An empty function puts the
// real one back.
void SetClockForTests(std::function<std::int64_t()> now, std::function<void(int ms)> sleep);
