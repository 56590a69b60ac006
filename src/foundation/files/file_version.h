// The version and descriptions that Windows programs and libraries hold in their resources.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

// Four numbers of 16 bits, the most significant first; 0 when the file has none.
std::uint64_t FileVersion(std::string_view path);
std::string VersionText(std::uint64_t version);  // 1.0.2.3
// "FileDescription", "CompanyName" and so on: in German or English where the file has that; empty without
// any.
using VersionTexts = std::map<std::string, std::string>;
VersionTexts FileVersionTexts(std::string_view path, bool german);
// By its extension, as such programs and libraries are called.
bool IsProgramFileName(std::string_view name);
