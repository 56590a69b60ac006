#include "fileops/copy/copy_speed.h"

#include <algorithm>
#include <utility>

#include "foundation/text/number_text.h"
#include "platform/clock.h"

std::optional<std::string> CopySpeed::Text(std::int64_t before, std::int64_t fileSize,
                                           std::int64_t fileDone) {
  const std::int64_t now = NowMs(), done = before + fileDone;
  if (caption.empty() || (shownAt_ >= 0 && now - shownAt_ < 1000)) return std::nullopt;
  shownAt_ = now;
  const std::int64_t rate = meter_.Add(done);
  std::string text = caption;
  if (rate <= 0) return text;
  text += " " + FormatTransferRate(rate);
  const std::int64_t left = total > 0 ? total - done : fileSize >= 1 << 20 ? fileSize - fileDone : 0;
  if (left / rate > 2) text += ", " + FormatTimeLeft(timeLeft_, left / rate);
  return text;
}

void CopySpeed::Throttle(std::int64_t limit, std::int64_t overallDone, std::stop_token stop) {
  const std::int64_t perMs = (limit + 500) / 1000;
  if (perMs == 0) {
    throttledAt_ = -1;
    throttledBytes_ = overallDone;  // a limit that is set later counts from then
    return;
  }
  const std::int64_t now = NowMs();
  if (throttledAt_ < 0) throttledAt_ = now;
  const std::int64_t bytes = overallDone - std::exchange(throttledBytes_, overallDone);
  const std::int64_t due = bytes / perMs + owedMs_ - (now - throttledAt_);
  // Long debts are paid in parts, short ones are carried over until they are worth a sleep.
  const std::int64_t sleep = due > 5000 ? 5000 : due > 50 ? (due + 25) / 50 * 50 : 0;
  owedMs_ = std::clamp<std::int64_t>(due - sleep, -50, 5000);
  if (due <= 0) owedMs_ = 0;
  throttledAt_ = now + sleep;
  if (sleep > 0) Sleep(static_cast<int>(sleep), stop);
}
