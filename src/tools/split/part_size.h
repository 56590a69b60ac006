// The sizes of parts as the user chooses or types them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

constexpr std::uint64_t kAsMuchAsFits = 1ull << 62;

std::vector<std::string> OfferedPartSizes();  // "Automatic" first, then the diskette

// Reads one of those, or a number, also with K or M; std::nullopt: it is neither. "Automatic" and an empty
// text mean as much as fits on a removable target, and the size of a diskette on any other.
std::optional<std::uint64_t> PartSizeOf(std::string_view text, bool removable);

}  // namespace tools
