// What happens between the blocks of any transfer: percent, progress lines, speed limit, pause and cancel.
//
//   TransferMeter meter(job, Direction::Upload, 0, size, report);
//   while (... && meter.Advance(sent)) {}  // false: cancelled
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "foundation/text_ids.h"
#include "foundation/work/transfer_speed.h"
#include "remote/transport_events.h"

namespace remote {

enum class Direction { Download = text::kDownload, Upload = text::kUpload };  // the numbers of their words

class TransferMeter {
 public:
  static constexpr std::size_t kLargestBlock = 256 << 10;
  // `size` is that of the whole file, 0 when unknown; `start` is where a resume begins. `report` gets the
  // lines.
  TransferMeter(const TransportJob& job, Direction direction, std::uint64_t start, std::uint64_t size,
                std::function<void(const std::string& line)> report);

  std::size_t BlockSize() const;  // the most to move next; small under a speed limit
  // After each block, and with 0 now and then while nothing moves. Waits while paused; false once cancelled.
  [[nodiscard]] bool Advance(std::size_t bytes);
  std::uint64_t Reached() const { return reached_; }

 private:
  void Throttle(std::size_t bytes);
  void Show(bool paused);
  const TransportJob& job_;
  Direction direction_;
  std::uint64_t start_, reached_, size_;
  std::function<void(const std::string& line)> report_;
  TSpeedMeter meter_;
  TSpeedLimiter limiter_;
  std::int64_t shownAt_, rate_ = 0, timeLeft_ = 0;
  std::size_t unthrottled_ = 0;
};

// Lines of the log.
std::string StampedLine(std::string_view word);  // "Deleted (date time)"
std::string CopiedLine(std::string_view source, std::string_view target, std::int64_t ms,
                       std::uint64_t bytes);

}  // namespace remote
