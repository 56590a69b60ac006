#include "tools/compare/binary_comparison.h"

#include <algorithm>

namespace tools {

namespace {
constexpr std::uint64_t kMostRows = 2'000'000'000;
}

std::string_view BinaryComparison::Block::Row(Side side, int row) const {
  const std::string_view all = bytes[side];
  return all.substr(std::min<std::size_t>(row % kBlockRows * kRowBytes, all.size()), kRowBytes);
}

BinaryComparison::Block BinaryComparison::ReadBlock(int number) const {
  constexpr std::uint64_t kBytes = kBlockRows * kRowBytes;
  Block block;
  Scan scan;
  for (const Side side : kSides) {
    std::string& bytes = block.bytes[side];
    bytes.resize(kBytes);
    bytes.resize(Read(side, number * kBytes, bytes.data(), kBytes, scan));
  }
  block.readError = scan.readError;
  return block;
}

int BinaryComparison::Rows() const {
  return static_cast<int>(
      std::min((std::max(Size(kLeft), Size(kRight)) + kRowBytes - 1) / kRowBytes, kMostRows));
}

std::size_t BinaryComparison::Read(Side side, std::uint64_t position, char* to, std::size_t count,
                                   Scan& scan) const {
  count = std::min<std::uint64_t>(count, Size(side) - std::min(position, Size(side)));
  std::size_t done = 0;
  if (files_[side].ReadAt(position, to, count, done) != 0 || done < count) scan.readError = true;
  return done;
}

std::uint64_t BinaryComparison::RowToOffset(Side side, int row) const {
  return std::min(std::uint64_t{kRowBytes} * std::max(row, 0), Size(side));
}

int BinaryComparison::OffsetToRow(Side, std::uint64_t offset) const {
  return static_cast<int>(std::min(offset / kRowBytes, kMostRows - 1));
}

Comparison::RowFinder BinaryComparison::Finder(Scan& scan) const {
  return [this, &scan, rows = Rows(), block = Block(), number = -1, equal = false](int row, int step,
                                                                                   bool differing) mutable {
    for (; row >= 0 && row < rows; row += step) {
      if (row / kBlockRows != number) {
        block = ReadBlock(number = row / kBlockRows);
        equal = block.bytes[kLeft] == block.bytes[kRight];
        scan.readError |= block.readError;
      }
      if (scan.BrokeOff()) break;
      if (equal && differing)
        row = number * kBlockRows + (step > 0 ? kBlockRows - 1 : 0);
      else if ((block.Row(kLeft, row) != block.Row(kRight, row)) == differing)
        return row;
    }
    return step > 0 ? rows : -1;
  };
}

}  // namespace tools
