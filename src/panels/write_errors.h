// Tells the user that a file could not be written, whatever the reason; nothing for error 0.
#pragma once

#include <string_view>

#include "platform/errors.h"

void TellIfUnwritten(IoError error, std::string_view file);
