// A symbolic link itself, not what it leads to.
#pragma once

#include <string>
#include <string_view>

#include "platform/files/files.h"

// Its text in the host's bytes, and its own time and number. io::kDenied for what is no link.
[[nodiscard]] IoError ReadLinkText(std::string_view path, std::string& text, Entry& link);
