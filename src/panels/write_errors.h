// What the user is told when one of the program's own files cannot be written.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

// The drive is gone or does not work, so advice about write protection would be wrong.
bool IsVolumeFault(IoError error);
// Why a file could not be written: a full disk, a fault, or else the advice to remove the write protection.
std::string UnwrittenText(IoError error, std::string_view file);
// Tells the user so; nothing for error 0.
void TellIfUnwritten(IoError error, std::string_view file);
