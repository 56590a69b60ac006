#include "archives/pack/pack_output.h"

#include <algorithm>
#include <utility>

namespace archives {
namespace {
constexpr std::size_t kBufferSize = 256 << 10;
constexpr std::uint64_t kCopyPiece = 8 << 20;  // between two looks at Cancel
}  // namespace

void PackMeter::Restart(std::int64_t total) {
  before_ = size_ = 0;
  progress_.Total(total);
  progress_.BeginFile(0, 0);
}

PackError PackMeter::Begin(std::int64_t size) {
  before_ += std::exchange(size_, size);
  progress_.BeginFile(before_, size);
  return progress_.GoOn() ? 0 : pack::kAborted;
}

PackError PackMeter::Reached(std::int64_t ofPiece) {
  if (size_ > 0) progress_.Percent(static_cast<int>(100.0 * std::min(ofPiece, size_) / size_));
  return progress_.GoOn() ? 0 : pack::kAborted;
}

PackError FileOutput::Write(std::string_view bytes) {
  if (PackError error = CopyWaitingRange()) return error;
  position_ += bytes.size();
  if (buffer_.size() + bytes.size() > kBufferSize)
    if (PackError error = WriteBuffer()) return error;
  if (bytes.size() > kBufferSize) return file_.Write(bytes.data(), bytes.size()) ? pack::kCannotWrite : 0;
  buffer_ += bytes;
  return 0;
}

PackError FileOutput::Finish() {
  if (PackError error = CopyWaitingRange()) return error;
  return WriteBuffer();
}

PackError FileOutput::Copy(File& from, std::uint64_t position, std::uint64_t count) {
  if (from_ != &from || position != rangeEnd_) {
    if (PackError error = Finish()) return error;
    from_ = &from;
    rangeBegin_ = rangeEnd_ = position;
  }
  rangeEnd_ += count;
  position_ += count;
  return 0;
}

PackError FileOutput::MoveTo(std::uint64_t position) {
  if (PackError error = Finish()) return error;
  position_ = position;
  return file_.Seek(position) ? pack::kCannotWrite : 0;
}

PackError FileOutput::WriteBuffer() {
  const IoError error = file_.Write(buffer_.data(), buffer_.size());
  buffer_.clear();
  return error ? pack::kCannotWrite : 0;
}

PackError FileOutput::CopyWaitingRange() {
  File* from = std::exchange(from_, nullptr);
  if (!from) return 0;
  if (from->Seek(rangeBegin_)) return pack::kCannotReadOld;
  const std::uint64_t count = rangeEnd_ - rangeBegin_;
  PackError error = meter_.Begin(count);
  for (std::uint64_t done = 0, now = 0; done < count && !error; error = meter_.Reached(done += now)) {
    if (CopyRange(*from, file_, std::min(count - done, kCopyPiece), now)) return pack::kCannotWrite;
    if (now == 0) return pack::kCannotReadOld;
  }
  return error;
}

}  // namespace archives
