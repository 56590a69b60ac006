// Makes changed settings count in the windows that are open.
#pragma once

#include "foundation/settings.h"

class TZARVANE;

namespace config {

// `renewals`: bits of Renewal. Without `reread` the lists stay as they are: another dialog works with them.
void Renew(TZARVANE& window, int renewals, const Settings& before, bool reread);

}  // namespace config
