#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>

std::int64_t NowMs();        // never jumps
std::int64_t FileTimeNow();  // as a volume would note it for a change at this moment
// False when stopped early.
bool Sleep(int ms, std::stop_token stop = {});

// Tests put their own clock in place; Sleep then moves it on instead of waiting. An empty function puts the
// real one back.
void SetClockForTests(std::function<std::int64_t()> now, std::function<void(int ms)> sleep);
