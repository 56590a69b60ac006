// The user as whom the program runs.
#pragma once

#include <string>

// The user as whom the program runs when that is not the one who logged in ("root" under sudo); else "".
std::string OtherUser();
