// An archive that lies in another one is shown from a copy in a work folder. The user shall see nothing of
// that folder, and nothing that lasts may name it.
#pragma once

#include <string>

#include "panels/model/location.h"

// The place in the outermost archive that leads to this one; any other place is itself.
Location OutermostPlace(Location place);
// For the eye only: c:\a.tgz\a.tar for the copy of a.tar.
std::string PathThroughArchives(const Location& place);
