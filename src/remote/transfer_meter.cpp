#include "remote/transfer_meter.h"

#include <algorithm>
#include <cmath>

#include "foundation/text/dos_time.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace remote {
namespace {

constexpr int kShowEveryMs = 200;

std::string WithOneDecimal(double value) {
  const long long tenths = std::llround(value * 10);
  return std::to_string(tenths / 10) + UserLocale().decimal + std::to_string(tenths % 10);
}

// Some twenty in a second, so that the rate is even.
std::size_t BlockUnder(std::int64_t limit) {
  if (limit <= 0) return TransferMeter::kLargestBlock;
  return limit < 500 ? 16 : std::clamp<std::int64_t>(limit / 20, 512, TransferMeter::kLargestBlock);
}

}  // namespace

TransferMeter::TransferMeter(const TransportJob& job, Direction direction, std::uint64_t start,
                             std::uint64_t size, std::function<void(const std::string& line)> report)
    : job_(job),
      direction_(direction),
      start_(start),
      reached_(start),
      size_(size),
      report_(std::move(report)),
      shownAt_(NowMs()) {}

std::size_t TransferMeter::BlockSize() const {
  return BlockUnder(job_.SpeedLimit());
}

bool TransferMeter::Advance(std::size_t bytes) {
  reached_ += bytes;
  Throttle(bytes);
  const bool paused = job_.progress.State().paused;
  if (paused || NowMs() - shownAt_ >= kShowEveryMs) Show(paused);
  return job_.progress.GoOn();
}

void TransferMeter::Throttle(std::size_t bytes) {
  const std::int64_t limit = job_.SpeedLimit();
  if (limit <= 0) return;
  const std::size_t block = BlockUnder(limit);
  // A large block that was on its way when the limit came is not made up for.
  for (unthrottled_ = std::min(unthrottled_ + bytes, 3 * block); unthrottled_ >= block; unthrottled_ -= block)
    limiter_.Throttle(limit, block, rate_, job_.progress.StopToken());
}

void TransferMeter::Show(bool paused) {
  shownAt_ = NowMs();
  if (size_) job_.events.Percent(static_cast<int>(std::min(100.0, std::round(100.0 * reached_ / size_))));
  const std::string units = LoadLangString(text::kSizeUnits);  // the first one is "bytes"
  std::string line = LoadLangString(static_cast<int>(direction_)) + ": " + Int64ToStrSep(reached_) + " " +
                     units.substr(0, units.find('\n'));
  if (paused) return report_(line + " <" + LoadLangString(text::kPaused) + ">");
  if (const std::int64_t rate = meter_.Add(reached_ - start_); rate > 0) {
    rate_ = rate;
    line += ", " + FormatTransferRate(rate);
    const std::int64_t seconds =
        size_ > reached_ ? std::min<std::uint64_t>((size_ - reached_) / rate, 1 << 30) : 0;
    if (const std::string left = seconds ? FormatTimeLeft(timeLeft_, seconds) : ""; !left.empty())
      line += ", " + left;
  }
  report_(line);
}

std::string StampedLine(std::string_view word) {
  const DosTime now = CurrentDosTime();
  return std::string(word) + " (" + FormatDosDate(now, true) + " " + FormatDosTime(now, true) + ")";
}

std::string CopiedLine(std::string_view source, std::string_view target, std::int64_t ms,
                       std::uint64_t bytes) {
  std::string line = StampedLine("Copied") + ": " + DisplayName(source) + " -> " + DisplayName(target);
  if (bytes) line += " " + Int64ToStrSep(bytes) + " bytes";
  if (!bytes || ms <= 0) return line;
  const double perMs = static_cast<double>(bytes) / ms;
  if (perMs < 0.5) return line + ", " + WithOneDecimal(perMs * 1000) + " bytes/s";
  return line + ", " + WithOneDecimal(std::round(perMs) * 1000 / 1024) + " kbytes/s";
}

}  // namespace remote
