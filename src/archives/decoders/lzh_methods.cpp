#include <algorithm>
#include <string>

#include "archives/decoders/decoders.h"
#include "archives/decoders/huffman.h"
#include "archives/decoders/output.h"

namespace archives {
namespace {

using Reader = BitReader<BitOrder::HighFirst>;
constexpr int kLiterals = 256, kMatchOffset = 253;  // the symbols behind the literals are lengths from 3 on

std::string_view BlankWindow() {
  static const std::string blanks(8192, ' ');
  return blanks;
}

class StaticBlocks {
 public:
  StaticBlocks(Reader& reader, Output& output, LzhKind kind)
      : reader_(reader),
        output_(output),
        positionSymbols_(kind == LzhKind::Arj ? 17 : 14),
        positionBits_(kind == LzhKind::Arj ? 5 : 4) {}

  bool Step() {
    if (left_ == 0 && !BeginBlock()) return false;
    --left_;
    const int symbol = symbols_.TakeSymbol(reader_);
    if (symbol < kLiterals) return output_.Put(symbol), symbol >= 0;
    const int bits = small_.TakeSymbol(reader_);
    if (bits < 0) return false;
    const unsigned position = bits == 0 ? 0 : (1u << (bits - 1)) + reader_.Take(bits - 1);
    return output_.Copy(position + 1, symbol - kMatchOffset);
  }

 private:
  static constexpr unsigned kSymbols = 510, kLengthSymbols = 19;

  bool BeginBlock() {
    left_ = reader_.Take(16);
    return ReadSmallTable(kLengthSymbols, 5, true) && ReadSymbols() &&
           ReadSmallTable(positionSymbols_, positionBits_, false);
  }

  // A table without lengths has one symbol, which takes no bits.
  bool ReadOnlySymbol(auto& table, unsigned symbols, unsigned countBits) {
    const unsigned symbol = reader_.Take(countBits);
    table.SetOnly(symbol);
    return symbol < symbols;
  }

  bool ReadSmallTable(unsigned symbols, unsigned countBits, bool gapAfterThird) {
    const unsigned count = reader_.Take(countBits);
    if (count == 0) return ReadOnlySymbol(small_, symbols, countBits);
    if (count > symbols) return false;
    std::uint8_t lengths[kLengthSymbols] = {};
    for (unsigned at = 0; at < count;) {
      unsigned length = reader_.Take(3);
      while (length >= 7 && reader_.Take(1))
        if (++length > small_.kLongest) return false;
      lengths[at++] = length;
      if (at == 3 && gapAfterThird) at += reader_.Take(2);
    }
    return small_.Build(lengths);
  }

  bool ReadSymbols() {
    const unsigned count = reader_.Take(9);
    if (count == 0) return ReadOnlySymbol(symbols_, kSymbols, 9);
    if (count > kSymbols) return false;
    std::uint8_t lengths[kSymbols] = {};
    for (unsigned at = 0; at < count;) {
      const int symbol = small_.TakeSymbol(reader_);
      if (symbol < 0) return false;
      if (symbol > 2)
        lengths[at++] = symbol - 2;
      else
        at += symbol == 0 ? 1 : symbol == 1 ? reader_.Take(4) + 3 : reader_.Take(9) + 20;
    }
    return symbols_.Build(lengths);
  }

  Reader& reader_;
  Output& output_;
  const unsigned positionSymbols_, positionBits_;
  std::uint16_t left_ = 0;  // codes of the block; 0 at its beginning means 65536
  HuffmanTable<BitOrder::HighFirst, 12, kSymbols> symbols_;
  HuffmanTable<BitOrder::HighFirst, 8, kLengthSymbols> small_;  // first the lengths, then the positions
};

// The number of leading one bits tells how wide the number is.
unsigned TakeGrowingNumber(Reader& reader, unsigned narrowest, unsigned widest) {
  unsigned base = 0, width = narrowest;
  for (; width < widest && reader.Take(1); ++width) base += 1u << width;
  return base + reader.Take(width);
}

// The adaptive code of "-lh1-". Nodes stand in the order of their weights, the root last, siblings side by
// side.
class AdaptiveTree {
 public:
  AdaptiveTree() {
    for (int i = 0; i < kSymbols; ++i) nodes_[i] = {1, kNodes + i};
    Join();
  }

  int TakeSymbol(Reader& reader) {
    int child = nodes_[kRoot].child;
    while (child < kNodes) child = nodes_[child + reader.Take(1)].child;
    Count(child);
    return child - kNodes;
  }

 private:
  static constexpr int kSymbols = 314, kNodes = 2 * kSymbols - 1, kRoot = kNodes - 1, kHeaviest = 0x8000;
  struct Node {
    int weight;
    int child;  // the first of two; from kNodes on a symbol
  };

  void Adopt(int node) {
    const int child = nodes_[node].child;
    parents_[child] = node;
    if (child < kNodes) parents_[child + 1] = node;
  }

  // Builds the tree over the leaves, which stand first.
  void Join() {
    for (int child = 0, next = kSymbols; next < kNodes; child += 2, ++next) {
      const Node node{nodes_[child].weight + nodes_[child + 1].weight, child};
      int at = next;
      for (; node.weight < nodes_[at - 1].weight; --at) nodes_[at] = nodes_[at - 1];
      nodes_[at] = node;
    }
    for (int node = 0; node < kNodes; ++node) Adopt(node);
  }

  void Halve() {
    int leaves = 0;
    for (const Node node : nodes_)
      if (node.child >= kNodes) nodes_[leaves++] = {(node.weight + 1) / 2, node.child};
    Join();
  }

  void Count(int leaf) {
    if (nodes_[kRoot].weight == kHeaviest) Halve();
    for (int node = parents_[leaf]; node != kRoot; node = parents_[node]) {
      const int weight = ++nodes_[node].weight;
      int place = node;
      while (place + 1 < kRoot && weight > nodes_[place + 1].weight) ++place;
      if (place == node) continue;
      std::swap(nodes_[node], nodes_[place]);
      Adopt(node);
      Adopt(node = place);
    }
    ++nodes_[kRoot].weight;
  }

  std::array<Node, kNodes> nodes_;
  std::array<int, kNodes + kSymbols> parents_;
};

std::string LarcWindow() {
  std::string window(18, ' ');
  for (int byte = 0; byte < 256; ++byte) window.append(13, static_cast<char>(byte));
  for (int byte = 0; byte < 256; ++byte) window += static_cast<char>(byte);
  for (int byte = 255; byte >= 0; --byte) window += static_cast<char>(byte);
  return window.append(128, '\0').append(110, ' ');
}

}  // namespace

Result DecodeStaticLzh(Input& input, Sink& sink, std::int64_t size, LzhKind kind) {
  Reader reader(input);
  Output output(input, sink, kind == LzhKind::Lha ? BlankWindow() : std::string_view());
  StaticBlocks blocks(reader, output, kind);
  return DecodeUpTo(size, reader, output, [&] { return blocks.Step(); });
}

Result DecodeArjFastest(Input& input, Sink& sink, std::int64_t size) {
  Reader reader(input);
  Output output(input, sink);
  return DecodeUpTo(size, reader, output, [&] {
    const unsigned length = TakeGrowingNumber(reader, 0, 7);
    if (length == 0) return output.Put(reader.Take(8)), true;
    return output.Copy(TakeGrowingNumber(reader, 9, 13) + 1, length + 2);
  });
}

Result DecodeLh1(Input& input, Sink& sink, std::int64_t size) {
  static constexpr int kPositionCodes[] = {1, 3, 8, 12, 24, 16};  // of 3 to 8 bits
  std::vector<std::uint8_t> lengths;
  for (int i = 0; i < 6; ++i) lengths.insert(lengths.end(), kPositionCodes[i], 3 + i);
  HuffmanTable<BitOrder::HighFirst, 12, 64> positions;
  positions.Build(lengths);

  Reader reader(input);
  Output output(input, sink, BlankWindow());
  AdaptiveTree tree;
  return DecodeUpTo(size, reader, output, [&] {
    const int symbol = tree.TakeSymbol(reader);
    if (symbol < kLiterals) return output.Put(symbol), true;
    const unsigned high = positions.TakeSymbol(reader);
    return output.Copy((high << 6 | reader.Take(6)) + 1, symbol - kMatchOffset);
  });
}

Result DecodeLz5(Input& input, Sink& sink, std::int64_t size) {
  Reader reader(input);
  Output output(input, sink, LarcWindow());
  unsigned flags = 1;  // the highest one marks their end
  return DecodeUpTo(size, reader, output, [&] {
    if (flags == 1) flags = 0x100 | reader.Take(8);
    const bool literal = flags & 1;
    flags >>= 1;
    const unsigned low = reader.Take(8);
    if (literal) return output.Put(low), true;
    const unsigned position = reader.Take(4) << 8 | low;
    return output.Copy(((output.Count() - position - 19) & 0xFFF) + 1, reader.Take(4) + 3);
  });
}

}  // namespace archives
