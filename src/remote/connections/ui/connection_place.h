// Connections as a kind of place.
#pragma once

#include <memory>

#include "panels/place_provider.h"

namespace remote {

std::shared_ptr<PlaceProvider> MakeConnectionPlace();

}  // namespace remote
