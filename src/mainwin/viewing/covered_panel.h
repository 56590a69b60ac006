// Which panel lies under the quick view, for all that must leave it alone or bring it back.
#pragma once

#include <functional>
#include <optional>

#include "panels/model/side.h"

std::optional<Side> CoveredSide();
void UncoverPanel(Side side);  // closes the quick view when it covers that side

void SetCoveredSide(std::optional<Side> side, std::function<void()> uncover = {});  // by the quick view
