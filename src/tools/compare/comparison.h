// Two files side by side, in rows. A comparison never changes once it is made, so any thread may use it.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>

#include "panels/model/side.h"

namespace tools {

template <class T>
using BySide = std::array<T, 2>;  // the index is a Side

// One walk through a comparison.
struct Scan {
  std::stop_token stop = {};
  bool readError = false;
  bool BrokeOff() const { return readError || stop.stop_requested(); }
};

class Comparison {
 public:
  virtual ~Comparison() = default;

  virtual int Rows() const = 0;
  virtual std::uint64_t Size(Side side) const = 0;
  virtual std::size_t Read(Side side, std::uint64_t position, char* to, std::size_t count,
                           Scan& scan) const = 0;
  virtual std::uint64_t RowToOffset(Side side, int row) const = 0;  // the size behind the last row
  virtual int OffsetToRow(Side side, std::uint64_t offset) const = 0;

  // The first row of a block of differing rows; a block in which the walk begins is passed, but for one in
  // row 0 on the way down.
  std::optional<int> FindNextDifference(int from, Scan& scan) const;
  std::optional<int> FindPreviousDifference(int from, Scan& scan) const;
  int CountDifferences(Scan& scan) const;

 protected:
  // Goes from row `from` by `step` (1 or -1) to the first row that differs, or with `differing` false to the
  // first equal one. Rows() or -1: there is none.
  using RowFinder = std::function<int(int from, int step, bool differing)>;
  virtual RowFinder Finder(Scan& scan) const = 0;
};

int DigitsFor(std::uint64_t count, unsigned base);

}  // namespace tools
