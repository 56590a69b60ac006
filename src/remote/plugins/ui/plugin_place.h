// Plug-ins as a kind of place.
#pragma once

#include <memory>

#include "panels/place_provider.h"

namespace fsplugin {

std::shared_ptr<PlaceProvider> MakePluginPlace();

}  // namespace fsplugin
