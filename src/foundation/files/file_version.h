// The version that Windows programs carry in their resources.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Four numbers of 16 bits, the most significant first; 0 when the file has none.
std::uint64_t FileVersion(std::string_view path);
std::string VersionText(std::uint64_t version);  // 1.0.2.3
// By its extension, as such programs and libraries are called.
bool IsProgramFileName(std::string_view name);
