// The trash of the desktop.
#pragma once

#include <string_view>

#include "platform/errors.h"

// Moves a file or a whole folder into the trash of its own volume. When that refuses: 5, and the file stays.
[[nodiscard]] IoError Trash(std::string_view path);
