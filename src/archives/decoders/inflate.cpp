#include <mutex>

#include "archives/decoders/decoders.h"
#include "archives/decoders/huffman.h"
#include "archives/decoders/output.h"

namespace archives {
namespace {

constexpr unsigned kLengthSymbols = 288, kDistanceSymbols = 32, kEndOfBlock = 256;
using Reader = BitReader<BitOrder::LowFirst>;

struct Tables {
  HuffmanTable<BitOrder::LowFirst, 11, kLengthSymbols> lengths;  // and literals
  HuffmanTable<BitOrder::LowFirst, 8, kDistanceSymbols> distances;
};

struct Meanings {
  constexpr explicit Meanings(bool deflate64) {
    for (unsigned byte = 0; byte < 256; ++byte) lengths[byte] = code::Meaning(byte) | code::kLiteral;
    lengths[kEndOfBlock] = code::kEnd;
    for (unsigned i = 0, base = 3; i < 28; ++i) {
      const unsigned extra = i < 8 ? 0 : i / 4 - 1;
      lengths[257 + i] = code::Meaning(base, extra);
      base += 1u << extra;
    }
    lengths[285] = deflate64 ? code::Meaning(3, 16) : code::Meaning(258);
    lengths[286] = lengths[287] = code::kInvalid;
    for (unsigned i = 0, base = 1; i < kDistanceSymbols; ++i) {
      const unsigned extra = i < 4 ? 0 : i / 2 - 1;
      distances[i] = i < 30 || deflate64 ? code::Meaning(base, extra) : code::kInvalid;
      base += 1u << extra;
    }
  }
  std::uint32_t lengths[kLengthSymbols] = {}, distances[kDistanceSymbols] = {};
};
constexpr Meanings kMeanings[2] = {Meanings(false), Meanings(true)};

const Tables& FixedTables(bool deflate64) {
  static Tables tables[2];
  static std::once_flag built;
  std::call_once(built, [] {
    std::array<std::uint8_t, kLengthSymbols> lengths;
    std::array<std::uint8_t, kDistanceSymbols> distances;
    for (unsigned i = 0; i < kLengthSymbols; ++i) lengths[i] = i < 144 ? 8 : i < 256 ? 9 : i < 280 ? 7 : 8;
    distances.fill(5);
    for (int kind : {0, 1}) {
      tables[kind].lengths.Build(lengths, kMeanings[kind].lengths);
      tables[kind].distances.Build(distances, kMeanings[kind].distances);
    }
  });
  return tables[deflate64];
}

enum class Run { GoesOn, Ended, Invalid };

// The inner loop, for as long as input and output have a margin. All its state lives in registers, the bit
// buffer is filled without a branch, and the next code is looked up before a match is copied.
Run RunFast(const Tables& tables, Reader& reader, Output& output) {
  constexpr int kMargin = 40;  // a round fills the bit buffer three times at most
  if (reader.input.end - reader.input.next <= kMargin) return Run::GoesOn;
  const std::uint8_t *in = reader.input.next, *const inLimit = reader.input.end - kMargin;
  std::uint8_t *out = output.next, *const outLimit = output.limit, *const oldest = output.oldest;
  std::uint64_t bits = reader.bits;
  unsigned count = reader.count;
  const std::uint32_t *const lengths = tables.lengths.entries.data(), *const distances =
                                                                          tables.distances.entries.data();

  const auto refill = [&] {
    bits |= LittleWord(in) << count;
    in += (63 - count) >> 3;
    count |= 56;
  };
  const auto skip = [&](std::uint32_t entry) {
    bits >>= entry & 63;
    count -= code::AllBits(entry);
  };
  const auto nextLength = [&] { return lengths[bits & tables.lengths.kRootMask]; };
  const auto literal = [&](std::uint32_t entry) {
    skip(entry);
    *out++ = static_cast<std::uint8_t>(code::Value(entry));
    return nextLength();
  };
  const auto inSubtable = [&](const std::uint32_t* table, std::uint32_t entry) {
    skip(entry);
    return table[code::Value(entry) + (bits & ((1u << code::OwnBits(entry)) - 1))];
  };
  const auto withExtraBits = [&](std::uint32_t entry) {
    const std::size_t extra = (bits & ((1ull << (entry & 63)) - 1)) >> code::OwnBits(entry);
    skip(entry);
    return code::Value(entry) + extra;
  };

  Run run = Run::GoesOn;
  refill();
  std::uint32_t entry = nextLength();
  while (in < inLimit && out < outLimit) {
    if (entry & code::kLiteral) {
      entry = literal(entry);
      if (entry & code::kLiteral) entry = literal(entry);
      if (entry & code::kLiteral) {
        entry = literal(entry);
        refill();
        continue;
      }
      refill();
    }
    if (entry & (code::kSubtable | code::kEnd | code::kInvalid)) [[unlikely]] {
      if (entry & code::kSubtable) entry = inSubtable(lengths, entry);
      if (entry & code::kLiteral) {
        entry = literal(entry);
        refill();
        continue;
      }
      if (entry & (code::kEnd | code::kInvalid)) {
        skip(entry);
        run = entry & code::kEnd ? Run::Ended : Run::Invalid;
        break;
      }
    }
    const std::size_t length = withExtraBits(entry);
    entry = distances[bits & tables.distances.kRootMask];
    refill();
    if (entry & code::kSubtable) [[unlikely]]
      entry = inSubtable(distances, entry);
    const std::size_t distance = withExtraBits(entry);
    if (distance - 1 >= static_cast<std::size_t>(out - oldest)) [[unlikely]] {  // an invalid code gives 0
      run = Run::Invalid;
      break;
    }
    entry = nextLength();
    refill();
    CopyMatch(out, distance, length);
    out += length;
  }
  reader.input.next = in;
  reader.bits = bits;
  reader.count = count;
  output.next = out;
  return run;
}

class Inflater {
 public:
  Inflater(Input& input, Sink& sink, bool deflate64)
      : input_(input), reader_(input), output_(input, sink), deflate64_(deflate64) {}

  Result Decode() {
    Result result = Result::Ok;
    for (bool last = false; !last && result == Result::Ok;) {
      last = reader_.Take(1);
      result = Block(reader_.Take(2));
      if (reader_.Overrun()) result = input_.Failure(Result::CannotRead);
    }
    if (result == Result::Ok) reader_.ToBytes();
    // After a fault, too: the user may have chosen to keep damaged files.
    const Result written = result == Result::Aborted ? result : output_.Flush();
    return result == Result::Ok ? written : result;
  }

 private:
  Result Block(unsigned type) {
    if (type == 0) return StoredBlock();
    if (type == 1) return CodedBlock(FixedTables(deflate64_));
    if (type == 3) return Result::Damaged;
    const Result result = ReadTables();
    return result == Result::Ok ? CodedBlock(tables_) : result;
  }

  Result StoredBlock() {
    reader_.Skip(reader_.count % 8);
    std::size_t left = reader_.Take(16);
    if (left != (reader_.Take(16) ^ 0xFFFF) || reader_.Overrun()) return Result::Damaged;
    reader_.ToBytes();
    if (output_.Full())
      if (const Result result = output_.Flush(); result != Result::Ok) return result;
    while (left > 0) {
      if (input_.next == input_.end && !input_.Fill()) return input_.Failure(Result::CannotRead);
      const std::size_t count = std::min<std::size_t>(left, input_.end - input_.next);
      output_.next = std::copy_n(input_.next, count, output_.next);
      input_.next += count;
      left -= count;
    }
    return Result::Ok;
  }

  Result ReadTables() {
    static constexpr std::uint8_t kOrder[] = {16, 17, 18, 0, 8,  7, 9,  6, 10, 5,
                                              11, 4,  12, 3, 13, 2, 14, 1, 15};
    const unsigned literals = reader_.Take(5) + 257, all = literals + reader_.Take(5) + 1;
    std::uint8_t lengths[kLengthSymbols + kDistanceSymbols] = {};
    for (unsigned i = 0, count = reader_.Take(4) + 4; i < count; ++i) lengths[kOrder[i]] = reader_.Take(3);
    HuffmanTable<BitOrder::LowFirst, 7, std::size(kOrder)> table;
    if (!table.Build({lengths, std::size(kOrder)})) return Result::Damaged;

    for (unsigned at = 0; at < all;) {
      const int symbol = table.TakeSymbol(reader_);
      if (symbol < 0 || (symbol == 16 && at == 0)) return Result::Damaged;
      if (symbol < 16) {
        lengths[at++] = symbol;
        continue;
      }
      const unsigned run = symbol == 18 ? 11 + reader_.Take(7) : 3 + reader_.Take(symbol == 16 ? 2 : 3);
      if (at + run > all) return Result::BadCrc;
      std::memset(lengths + at, symbol == 16 ? lengths[at - 1] : 0, run);
      at += run;
    }
    const Meanings& meanings = kMeanings[deflate64_];
    const bool built = tables_.lengths.Build({lengths, literals}, meanings.lengths) &&
                       tables_.distances.Build({lengths + literals, all - literals}, meanings.distances);
    return built ? Result::Ok : Result::Damaged;
  }

  Result CodedBlock(const Tables& tables) {
    for (;;) {
      if (output_.Full())
        if (const Result result = output_.Flush(); result != Result::Ok) return result;
      Run run = RunFast(tables, reader_, output_);
      if (run == Run::GoesOn && !output_.Full()) run = RunOne(tables);
      if (run != Run::GoesOn) return run == Run::Ended ? Result::Ok : Result::Damaged;
    }
  }

  // One literal or match, near the end of what was read.
  Run RunOne(const Tables& tables) {
    const auto withExtraBits = [&](std::uint32_t entry) {
      return code::Value(entry) + reader_.Take(code::AllBits(entry) - code::OwnBits(entry));
    };
    const std::uint32_t entry = tables.lengths.TakeEntry(reader_);
    if ((entry & code::kInvalid) || reader_.Overrun()) return Run::Invalid;
    if (entry & code::kEnd) return Run::Ended;
    if (entry & code::kLiteral) {
      output_.Put(code::Value(entry));
      return Run::GoesOn;
    }
    const std::size_t length = withExtraBits(entry);
    const std::size_t distance = withExtraBits(tables.distances.TakeEntry(reader_));
    return distance > 0 && !reader_.Overrun() && output_.Copy(distance, length) ? Run::GoesOn : Run::Invalid;
  }

  Input& input_;
  Reader reader_;
  Output output_;
  const bool deflate64_;
  Tables tables_;
};

}  // namespace

Result Inflate(Input& input, Sink& sink, bool deflate64) {
  return Inflater(input, sink, deflate64).Decode();
}

}  // namespace archives
