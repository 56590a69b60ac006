#include "tools/compare/comparison.h"

namespace tools {

std::optional<int> Comparison::FindNextDifference(int from, Scan& scan) const {
  const RowFinder find = Finder(scan);
  const int row = find(from > 0 ? find(from, 1, false) : 0, 1, true);
  return row < Rows() && !scan.BrokeOff() ? std::optional(row) : std::nullopt;
}

std::optional<int> Comparison::FindPreviousDifference(int from, Scan& scan) const {
  const RowFinder find = Finder(scan);
  const int last = find(find(std::min(from, Rows() - 1), -1, false), -1, true),
            first = find(last, -1, false) + 1;
  return last >= 0 && !scan.BrokeOff() ? std::optional(first) : std::nullopt;
}

int Comparison::CountDifferences(Scan& scan) const {
  const RowFinder find = Finder(scan);
  int count = 0;
  for (int row = find(0, 1, true); row < Rows(); row = find(find(row, 1, false), 1, true)) ++count;
  return count;
}

int DigitsFor(std::uint64_t count, unsigned base) {
  int digits = 0;
  for (; count > 0; count /= base) ++digits;
  return digits;
}

}  // namespace tools
