// Finds where two sequences agree again after a difference: used for the lines of two files and for the
// characters of two lines.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace tools {

struct Anchor {
  std::size_t left, right;  // how much is passed over on each side
};

class AnchorSearch {
 public:
  // The elements as numbers: equal ones have equal numbers. `usable` says for each number whether it can be
  // an anchor.
  AnchorSearch(std::span<const std::uint32_t> left, std::span<const std::uint32_t> right,
               const std::vector<bool>& usable);

  // The nearest one by the sum of both distances, which is below `bound`; of these the most even one, then
  // the one that is farthest on the left. `right` never goes back from call to call.
  std::optional<Anchor> Find(std::size_t left, std::size_t right, std::size_t bound = SIZE_MAX);

 private:
  static constexpr std::uint32_t kNowhere = UINT32_MAX;

  std::span<const std::uint32_t> left_;
  std::vector<std::uint32_t> first_;  // by number: its first place on the right that was not passed yet
  std::vector<std::uint32_t> next_;   // by place on the right: the next one with the same number
};

}  // namespace tools
