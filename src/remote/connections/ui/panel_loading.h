// A remote folder in a panel: which connection shows it, the change of folder, the listing.
#pragma once

#include "panels/load.h"

namespace remote {

bool LoadFtpPanel(Side side, const Location& place, const LoadOptions& options);  // as PlaceProvider::Load
void ResetFtpServerType(Side side);  // lets the user define how the listing is read

}  // namespace remote
