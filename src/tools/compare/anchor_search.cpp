#include "tools/compare/anchor_search.h"

#include <utility>

namespace tools {

AnchorSearch::AnchorSearch(std::span<const std::uint32_t> left, std::span<const std::uint32_t> right,
                           const std::vector<bool>& usable)
    : left_(left), first_(usable.size(), kNowhere), next_(right.size(), kNowhere) {
  for (auto place = static_cast<std::uint32_t>(right.size()); place-- > 0;)
    if (usable[right[place]]) next_[place] = std::exchange(first_[right[place]], place);
}

std::optional<Anchor> AnchorSearch::Find(std::size_t left, std::size_t right, std::size_t bound) {
  const auto cost = [](Anchor at) {
    return std::pair(at.left + at.right, at.left * at.left + at.right * at.right);
  };
  std::optional<Anchor> best;
  for (std::size_t a = 0; a < bound && left + a < left_.size(); ++a) {
    std::uint32_t& place = first_[left_[left + a]];
    while (place < right) place = next_[place];
    if (place == kNowhere) continue;
    const Anchor found{a, place - right};
    if (found.left + found.right >= bound || (best && cost(*best) < cost(found))) continue;
    best = found;
    bound = found.left + found.right + 1;
  }
  return best;
}

}  // namespace tools
