// The trash of the desktop.
#pragma once

#include <string_view>

#include "platform/errors.h"

// Moves a file or a whole folder into the trash of its own volume. When that refuses: io::kDenied, and the
// file stays.
[[nodiscard]] IoError Trash(std::string_view path);
// Whether the entry is a trash, lies in one or holds one. Trash refuses it: nothing could be restored any
// more.
bool TouchesTrash(std::string_view path);
