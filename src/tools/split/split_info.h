// The description file that lies beside the parts of a split file.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace tools {

struct SplitInfo {
  std::string name;  // "": not given
  std::optional<std::uint64_t> size;
  std::optional<std::uint32_t> crc;
};

std::string SplitInfoName(std::string_view fileName);  // DATA.CRC for DATA, Data.crc for Data.bin
std::string WriteSplitInfo(std::string_view name, std::uint64_t size, std::uint32_t crc);
SplitInfo ReadSplitInfo(std::string_view text);

}  // namespace tools
