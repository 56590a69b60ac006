// The sizes of parts as the user chooses or types them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

constexpr std::uint64_t kAsMuchAsFits = 1ull << 62;

std::vector<std::string> OfferedPartSizes();  // "Automatic" first, then the diskette

// One of those, or a number, also with K or M. All else fills a removable target, and a diskette otherwise.
std::uint64_t PartSizeOf(std::string_view text, bool removable);

}  // namespace tools
