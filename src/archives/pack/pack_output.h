// Where a writer's bytes go, and how far it is.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "archives/pack/pack_error.h"
#include "foundation/work/progress.h"
#include "platform/files/file.h"

namespace archives {

// Moves both progress bars. A piece is one file, or one range that is copied.
class PackMeter {
 public:
  explicit PackMeter(Progress& progress) : progress_(progress) {}
  void Restart(std::int64_t total);
  // These two wait while the operation is paused, and give kAborted once it is cancelled.
  [[nodiscard]] PackError Begin(std::int64_t size);
  [[nodiscard]] PackError Reached(std::int64_t ofPiece);

 private:
  Progress& progress_;
  std::int64_t before_ = 0, size_ = 0;
};

class PackOutput {
 public:
  virtual ~PackOutput() = default;
  [[nodiscard]] virtual PackError Write(std::string_view bytes) = 0;
  [[nodiscard]] virtual PackError Finish() = 0;
};

// Gathers small writes, and joins neighbouring ranges of one old file to one copy.
class FileOutput : public PackOutput {
 public:
  FileOutput(File& file, PackMeter& meter) : file_(file), meter_(meter) {}
  PackError Write(std::string_view bytes) override;
  PackError Finish() override;  // flushes the buffer; more writes may follow
  [[nodiscard]] PackError Copy(File& from, std::uint64_t position, std::uint64_t count);
  // Copies the range that was gathered so far. To be called before the meter begins another piece.
  [[nodiscard]] PackError CopyWaitingRange();
  [[nodiscard]] PackError MoveTo(std::uint64_t position);
  std::uint64_t Position() const { return position_; }

 private:
  PackError WriteBuffer();

  File& file_;
  PackMeter& meter_;
  std::uint64_t position_ = 0;
  // At most one of the two waits.
  std::string buffer_;
  File* from_ = nullptr;
  std::uint64_t rangeBegin_ = 0, rangeEnd_ = 0;
};

// The low byte first.
template <class Number>
std::string BytesOf(Number number) {
  std::string bytes(sizeof number, '\0');
  for (std::size_t i = 0; i < sizeof number; ++i) bytes[i] = static_cast<char>(number >> 8 * i);
  return bytes;
}

}  // namespace archives
