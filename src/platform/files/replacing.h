// The last steps by which a NewFile becomes the next version of an existing file:
//
//   TakeOverProperties(path, old, fresh);
//   if (IoError error = FlushForReplacing(fresh)) return error;
//   return fresh.Replace(path);
#pragma once

#include <string_view>

#include "platform/files/new_file.h"

// Copies owner, mode and attributes, as far as the system lets us: not everyone may give files away, and some
// volumes keep no rights.
void TakeOverProperties(std::string_view oldPath, const Entry& old, NewFile& fresh);
// After it, a power failure leaves the old contents or the new ones under the name.
[[nodiscard]] IoError FlushForReplacing(NewFile& fresh);
