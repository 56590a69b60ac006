#include "mainwin/viewing/covered_panel.h"

#include <utility>

namespace {
std::optional<Side> covered;
std::function<void()> closeQuickView;
}  // namespace

std::optional<Side> CoveredSide() {
  return covered;
}

void UncoverPanel(Side side) {
  if (covered == side) std::exchange(closeQuickView, nullptr)();
}

void SetCoveredSide(std::optional<Side> side, std::function<void()> uncover) {
  covered = side;
  closeQuickView = std::move(uncover);
}
