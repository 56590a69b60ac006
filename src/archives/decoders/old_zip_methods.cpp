#include <algorithm>
#include <bitset>
#include <string>

#include "archives/decoders/decoders.h"
#include "archives/decoders/huffman.h"
#include "archives/decoders/output.h"

namespace archives {
namespace {

using Reader = BitReader<BitOrder::LowFirst>;

// Reducing and imploding may copy from before the beginning.
std::string_view ZeroWindow() {
  static const std::string zeros(8192, '\0');
  return zeros;
}

// LZW with codes of 9 to 13 bits, whose table is cleared of its leaves only.
class Unshrinker {
 public:
  Unshrinker(Reader& reader, Output& output) : reader_(reader), output_(output) { prefix_.fill(kFree); }

  bool Step() {
    const unsigned code = reader_.Take(width_);
    if (code == kControl) return Control(reader_.Take(width_));
    if (previous_ == kFree && code > kControl) return false;
    // The new code may be the very one that has come: it then ends with the byte that it begins with.
    const unsigned added = previous_ == kFree ? kCodes : free_;
    if (added < kCodes) {
      prefix_[added] = previous_;
      last_[added] = first_;
      FindFree(added + 1);
    }
    std::uint8_t* const begin = output_.next;
    unsigned at = code;
    for (; at > kControl; at = prefix_[at]) {
      if (prefix_[at] == kFree || output_.next - begin > kCodes) return false;
      output_.Put(last_[at]);
    }
    output_.Put(first_ = at);
    std::reverse(begin, output_.next);
    if (added < kCodes) last_[added] = first_;
    previous_ = code;
    return true;
  }

 private:
  static constexpr unsigned kControl = 256, kCodes = 8192, kFree = 0xFFFF;

  bool Control(unsigned what) {
    constexpr unsigned kWiden = 1, kClear = 2, kWidest = 13;
    if (what == kWiden) return ++width_ <= kWidest;
    if (what != kClear) return false;
    std::bitset<kCodes> isPrefix;
    for (unsigned code = kControl + 1; code < kCodes; ++code)
      if (prefix_[code] != kFree) isPrefix[prefix_[code]] = true;
    for (unsigned code = kControl + 1; code < kCodes; ++code)
      if (!isPrefix[code]) prefix_[code] = kFree;
    FindFree(kControl + 1);
    return true;
  }

  void FindFree(unsigned from) {
    for (free_ = from; free_ < kCodes && prefix_[free_] != kFree;) ++free_;
  }

  Reader& reader_;
  Output& output_;
  std::array<std::uint16_t, kCodes> prefix_;
  std::array<std::uint8_t, kCodes> last_{};
  unsigned width_ = 9, free_ = kControl + 1, previous_ = kFree, first_ = 0;
};

// Reducing's first stage: each byte is coded by the bytes that often follow the one before it.
class Followers {
 public:
  explicit Followers(Reader& reader) : reader_(reader) {
    for (int byte = 255; byte >= 0; --byte) {
      counts_[byte] = reader.Take(6);
      for (int i = 0; i < counts_[byte]; ++i) sets_[byte][i] = reader.Take(8);
    }
  }
  unsigned Next() {
    const unsigned count = counts_[last_];
    if (count == 0 || reader_.Take(1)) return last_ = reader_.Take(8);
    return last_ = sets_[last_][reader_.Take(std::max<unsigned>(std::bit_width(count - 1), 1))];
  }

 private:
  Reader& reader_;
  std::uint8_t counts_[256], sets_[256][64] = {};
  unsigned last_ = 0;
};

template <unsigned kSymbols>
class ShannonFanoTree : public HuffmanTable<BitOrder::LowFirst, 10, kSymbols> {
 public:
  bool Read(Reader& reader) {
    std::array<std::uint8_t, kSymbols> lengths;
    unsigned at = 0;
    for (unsigned runs = reader.Take(8) + 1; runs > 0; --runs) {
      const unsigned length = reader.Take(4) + 1, count = reader.Take(4) + 1;
      if (at + count > kSymbols) return false;
      std::fill_n(lengths.begin() + at, count, length);
      at += count;
    }
    return at == kSymbols && this->Build(lengths, nullptr, true);
  }
};

}  // namespace

Result Unshrink(Input& input, Sink& sink, std::int64_t size) {
  Reader reader(input);
  Output output(input, sink);
  Unshrinker decoder(reader, output);
  return DecodeUpTo(size, reader, output, [&] { return decoder.Step(); });
}

Result Unreduce(Input& input, Sink& sink, std::int64_t size, int factor) {
  constexpr unsigned kEscape = 144;
  Reader reader(input);
  Output output(input, sink, ZeroWindow());
  Followers bytes(reader);
  const unsigned lengthMask = 0xFF >> factor;
  return DecodeUpTo(size, reader, output, [&] {
    const unsigned byte = bytes.Next(), match = byte == kEscape ? bytes.Next() : 0;
    if (match == 0) return output.Put(byte), true;
    unsigned length = match & lengthMask;
    if (length == lengthMask) length += bytes.Next();
    return output.Copy((match >> (8 - factor)) * 256 + bytes.Next() + 1, length + 3);
  });
}

Result Explode(Input& input, Sink& sink, std::int64_t size, bool bigWindow, bool literalTree) {
  Reader reader(input);
  Output output(input, sink, ZeroWindow());
  ShannonFanoTree<256> literals;
  ShannonFanoTree<64> lengths, distances;
  if ((literalTree && !literals.Read(reader)) || !lengths.Read(reader) || !distances.Read(reader))
    return input.Failure(Result::Damaged);
  const unsigned lowBits = bigWindow ? 7 : 6, shortest = literalTree ? 3 : 2;
  return DecodeUpTo(size, reader, output, [&] {
    if (reader.Take(1)) {
      const int byte = literalTree ? literals.TakeSymbol(reader) : static_cast<int>(reader.Take(8));
      return output.Put(byte), byte >= 0;
    }
    const unsigned low = reader.Take(lowBits);
    const int high = distances.TakeSymbol(reader), length = lengths.TakeSymbol(reader);
    if (high < 0 || length < 0) return false;
    return output.Copy((high << lowBits | low) + 1, length + shortest + (length == 63 ? reader.Take(8) : 0));
  });
}

}  // namespace archives
