// Symbolic links as such: nothing here follows one.
#pragma once

#include <string_view>

#include "platform/files/files.h"

// `text` is written as it stands, in the host's spelling. io::kFileExists for an existing name,
// io::kNotSupported on a volume without links. `modified` 0 leaves the time alone.
[[nodiscard]] IoError MakeLink(std::string_view text, std::string_view path, FileTime modified = 0);
// A pipe, socket or device itself, with its rights and, where allowed, its owner. io::kNotSupported where the
// volume or the user may not have one.
[[nodiscard]] IoError CopySpecial(std::string_view from, std::string_view to, bool withAccess);
// The owner and group of a link itself.
[[nodiscard]] IoError CopyLinkOwner(std::string_view from, std::string_view to);
