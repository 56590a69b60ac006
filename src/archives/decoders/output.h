// Decoded bytes on their way to the sink. What was handed on last stays as the window that matches copy from.
#pragma once

#include <cstring>
#include <string_view>

#include "archives/decoders/input.h"

namespace archives {

// Copies whole words, so it may write up to 32 bytes beyond the match.
inline void CopyMatch(std::uint8_t* to, std::size_t distance, std::size_t length) {
  const std::uint8_t* from = to - distance;
  std::uint8_t* const end = to + length;
  if (distance >= 16) {
    std::memcpy(to, from, 16);
    for (to += 16, from += 16; to < end; to += 32, from += 32) {
      std::memcpy(to, from, 16);
      std::memcpy(to + 16, from + 16, 16);
    }
  } else if (distance >= 8) {
    for (; to < end; to += 8, from += 8) std::memcpy(to, from, 8);
  } else if (distance == 1) {
    const std::uint64_t word = *from * 0x0101010101010101ull;
    for (; to < end; to += 8) std::memcpy(to, &word, 8);
  } else {
    while (to < end) *to++ = *from++;
  }
}

// A decoder flushes when it is Full. Until it asks again it may add a little more than kWindow bytes.
class Output {
 public:
  static constexpr std::size_t kWindow = 64 << 10;

  // `before` stands in the window at first, and is no part of the data.
  Output(Input& input, Sink& sink, std::string_view before = {})
      : input_(input), sink_(sink), unsent_(buffer_.Bytes() + kWindow) {
    next = unsent_;
    limit = unsent_ + Buffer::kPiece;
    oldest = unsent_ - before.size();
    before.copy(buffer_.Chars() + kWindow - before.size(), before.size());
  }

  void Put(unsigned byte) { *next++ = static_cast<std::uint8_t>(byte); }
  // False when the distance reaches beyond the window.
  bool Copy(std::size_t distance, std::size_t length) {
    if (distance > static_cast<std::size_t>(next - oldest)) return false;
    CopyMatch(next, distance, length);
    next += length;
    return true;
  }
  bool Full() const { return next >= limit; }
  std::int64_t Count() const { return sent_ + (next - unsent_); }

  Result Flush() {
    const std::size_t count = next - unsent_;
    const Result result = sink_.Write({reinterpret_cast<const char*>(unsent_), count});
    sent_ += count;
    const bool full = Full();
    if (full) {
      oldest = static_cast<std::uint8_t*>(std::memmove(buffer_.Bytes(), next - kWindow, kWindow));
      next = oldest + kWindow;
    }
    unsent_ = next;
    return result == Result::Ok && full ? input_.Report() : result;
  }

  std::uint8_t *next, *limit, *oldest;

 private:
  Buffer buffer_;
  Input& input_;
  Sink& sink_;
  std::uint8_t* unsent_;
  std::int64_t sent_ = 0;
};

// The loop of the decoders that know their size: `step` adds a literal or a match, and answers false for data
// that cannot be.
template <class Reader, class Step>
Result DecodeUpTo(std::int64_t size, Reader& reader, Output& output, Step step) {
  constexpr int kSlack = 4;  // old packers leave out the last bits
  while (output.Count() < size) {
    if (!step() || reader.Overrun(kSlack)) return reader.input.Failure(Result::Damaged);
    if (!output.Full()) continue;
    if (const Result result = output.Flush(); result != Result::Ok) return result;
  }
  if (output.Count() > size) return reader.input.Failure(Result::Damaged);
  return reader.input.Failure(output.Flush());
}

}  // namespace archives
