// What the user is told when something cannot be written or may not be touched.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

// "Access denied on file", or on a directory, with the name as it is shown.
std::string AccessDeniedText(std::string_view shown, bool folder);
// Whether the volume is the cause (unplugged, broken): advice about write protection would be wrong then.
bool IsVolumeFault(IoError error);
// Why a file could not be written: a full disk, a fault, or else the advice to remove the write protection.
std::string UnwrittenText(IoError error, std::string_view file);
// Shows that text. Does nothing for error 0.
void TellIfUnwritten(IoError error, std::string_view file);
