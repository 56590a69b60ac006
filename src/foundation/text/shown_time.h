// Times of day as the user wants to see them: with 12 or 24 hours, by the settings.
#pragma once

#include <string>

#include "foundation/text/dos_time.h"

std::string ShownTime(DosTime time, bool seconds);
