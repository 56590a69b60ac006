// The packed data of one entry, as bytes and as bits.
#pragma once

#include <bit>
#include <cstring>
#include <functional>

#include "archives/decoders/buffer.h"
#include "archives/sink.h"
#include "platform/files/file.h"

namespace archives {

class Input {
 public:
  // Gives the next bytes; fewer than `count` only where the file ends.
  using Source = std::function<Result(char* to, std::size_t count, std::size_t& done)>;

  // `watcher` hears how far the `size` bytes are read, and may cancel.
  Input(Source source, std::int64_t size, Sink& watcher);
  Input(const File& file, std::int64_t position, std::int64_t size, Sink& watcher);

  // Reads on, and keeps the bytes that are left and the last 8 that were taken. False when none came.
  bool Fill();
  int Byte() { return next < end || Fill() ? *next++ : -1; }
  Result PassAll(Sink& sink);  // stored data
  Result Report();             // tells the watcher how far it is
  std::int64_t Used() const { return read_ - (end - next); }
  // Why no more came: an error, a cancel, a file that ends early. `otherwise` when all of the size was read.
  Result Failure(Result otherwise) const { return failure_ == Result::Ok ? otherwise : failure_; }

  const std::uint8_t *next, *end;

 private:
  Buffer buffer_;
  Source source_;
  const std::int64_t size_;
  Sink& watcher_;
  std::int64_t read_ = 0;
  Result failure_ = Result::Ok;
};

enum class BitOrder { LowFirst, HighFirst };  // ZIP and GZIP; ARJ and LHA

inline std::uint64_t LittleWord(const std::uint8_t* bytes) {
  std::uint64_t word;
  std::memcpy(&word, bytes, sizeof word);
  return std::endian::native == std::endian::little ? word : __builtin_bswap64(word);
}

// Behind the end of the data it gives zeros; decoders ask Overrun now and then.
template <BitOrder kOrder>
class BitReader {
 public:
  explicit BitReader(Input& from) : input(from) {}

  // Makes at least 56 bits ready.
  void Refill() {
    if (input.end - input.next < 8) return RefillAtEnd();
    const std::uint64_t word = LittleWord(input.next);
    bits |= kLow ? word << count : __builtin_bswap64(word) >> count;
    input.next += (63 - count) >> 3;
    count |= 56;
  }
  // These two need the bits to be ready.
  std::uint32_t Peek(unsigned n) const { return kLow ? bits & ((1ull << n) - 1) : bits >> 1 >> (63 - n); }
  void Skip(unsigned n) {
    bits = kLow ? bits >> n : bits << n;
    count -= n;
  }
  std::uint32_t Take(unsigned n) {
    if (count < n) Refill();
    const std::uint32_t value = Peek(n);
    Skip(n);
    return value;
  }

  // Whether more than `slack` bytes were taken that do not exist.
  bool Overrun(int slack = 0) const { return (zeros_ - slack) * 8 > count; }
  // Drops the rest of the current byte and gives the others back to the input. Not after an overrun.
  void ToBytes() {
    input.next -= count / 8 - zeros_;
    bits = count = zeros_ = 0;
  }

  Input& input;
  std::uint64_t bits = 0;  // beyond `count`: zeros, or the bits that come next
  unsigned count = 0;

 private:
  static constexpr bool kLow = kOrder == BitOrder::LowFirst;

  void RefillAtEnd() {
    if (zeros_ == 0 && input.Fill()) return Refill();
    for (; count < 56; count += 8) {
      const std::uint64_t byte = input.next < input.end ? *input.next++ : (++zeros_, 0);
      bits |= byte << (kLow ? count : 56 - count);
    }
  }

  std::int64_t zeros_ = 0;  // bytes made up behind the end
};

}  // namespace archives
