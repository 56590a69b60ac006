// Look-up tables for canonical prefix codes of up to 16 bits: a first table by the next kRoot bits, and
// subtables for longer codes.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "archives/decoders/input.h"

namespace archives {

// An entry of a table. Bits 0 to 7: how many bits to take, the code's and its extra ones. 8 to 11: how many
// of them are the code's. 16 to 31: the value. For a subtable: its width and its place.
namespace code {
constexpr std::uint32_t kLiteral = 0x8000, kSubtable = 0x4000, kEnd = 0x2000, kInvalid = 0x1000;
constexpr std::uint32_t Meaning(unsigned value, unsigned extraBits = 0) {
  return value << 16 | extraBits;
}
constexpr unsigned AllBits(std::uint32_t entry) {
  return entry & 0xFF;
}
constexpr unsigned OwnBits(std::uint32_t entry) {
  return entry >> 8 & 0xF;
}
constexpr unsigned Value(std::uint32_t entry) {
  return entry >> 16;
}

inline constexpr auto kReversedBytes = [] {
  std::array<std::uint8_t, 256> bytes{};
  for (int byte = 0; byte < 256; ++byte)
    for (int bit = 0; bit < 8; ++bit) bytes[byte] |= (byte >> bit & 1) << (7 - bit);
  return bytes;
}();
constexpr unsigned Reversed(unsigned word, unsigned length) {
  return (kReversedBytes[word & 0xFF] << 8 | kReversedBytes[word >> 8 & 0xFF]) >> (16 - length);
}
}  // namespace code

template <BitOrder kOrder, unsigned kRoot, unsigned kSymbols>
class HuffmanTable {
 public:
  static constexpr unsigned kLongest = 16, kRootMask = (1u << kRoot) - 1;

  // One length up to 16 for each symbol, 0 for unused ones. Without `meanings` a symbol's value is its
  // number. False when there are more codes than bits for them; unused codes are kInvalid.
  bool Build(std::span<const std::uint8_t> lengths, const std::uint32_t* meanings = nullptr,
             bool inverted = false) {
    unsigned counts[kLongest + 1] = {}, nextCode[kLongest + 2] = {}, longest = 0;
    for (std::uint8_t length : lengths) ++counts[length];
    for (unsigned length = 1; length <= kLongest; ++length) {
      nextCode[length + 1] = (nextCode[length] + counts[length]) * 2;
      if (counts[length]) longest = length;
    }
    constexpr unsigned kAll = 2u << kLongest;
    const unsigned used = nextCode[kLongest + 1];
    if (used > kAll) return false;

    // Long codes are the last ones, so their first kRoot bits count up from here.
    const unsigned firstLong = nextCode[kRoot + 1] / 2, width = longest > kRoot ? longest - kRoot : 0;
    if (used < kAll) std::fill_n(entries.begin(), (1u << kRoot) + (kSymbols << width), code::kInvalid);
    const unsigned flip = inverted ? ~0u : 0;
    for (unsigned symbol = 0; symbol < lengths.size(); ++symbol) {
      const unsigned length = lengths[symbol];
      if (length == 0) continue;
      const unsigned word = nextCode[length]++;
      const std::uint32_t meaning = meanings ? meanings[symbol] : code::Meaning(symbol);
      if (length <= kRoot) {
        Spread(0, kRoot, word ^ flip, length, meaning + length * 0x101);
        continue;
      }
      const unsigned rest = length - kRoot, start = (1u << kRoot) + (((word >> rest) - firstLong) << width);
      Spread(0, kRoot, word >> rest ^ flip, kRoot,
             code::Meaning(start, kRoot) | width << 8 | code::kSubtable);
      Spread(start, width, word ^ flip, rest, meaning + rest * 0x101);
    }
    return true;
  }

  void SetOnly(unsigned symbol) { std::fill_n(entries.begin(), 1u << kRoot, code::Meaning(symbol)); }

  // Takes the code but not its extra bits.
  std::uint32_t TakeEntry(BitReader<kOrder>& reader) const {
    if (reader.count < kLongest) reader.Refill();
    std::uint32_t entry = entries[reader.Peek(kRoot)];
    if (entry & code::kSubtable) {
      reader.Skip(kRoot);
      entry = entries[code::Value(entry) + reader.Peek(code::OwnBits(entry))];
    }
    reader.Skip(code::OwnBits(entry));
    return entry;
  }
  int TakeSymbol(BitReader<kOrder>& reader) const {  // -1 for an unused code
    const std::uint32_t entry = TakeEntry(reader);
    return entry & code::kInvalid ? -1 : static_cast<int>(code::Value(entry));
  }

  std::array<std::uint32_t, (1u << kRoot) + (kSymbols << (kLongest - kRoot))> entries;

 private:
  // Fills all places of a table of `width` bits that begin with the last `length` bits of `word`.
  void Spread(unsigned start, unsigned width, unsigned word, unsigned length, std::uint32_t entry) {
    word &= (1u << length) - 1;
    if constexpr (kOrder == BitOrder::HighFirst) {
      std::fill_n(entries.begin() + start + (word << (width - length)), 1u << (width - length), entry);
    } else {
      for (unsigned at = code::Reversed(word, length); at < 1u << width; at += 1u << length)
        entries[start + at] = entry;
    }
  }
};

}  // namespace archives
