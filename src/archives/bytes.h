// Numbers in the headers of archives: the low byte first. What lies beyond the end reads as zero, so a cut
// header is never read out of bounds.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files/file.h"

namespace archives {

template <class Number>
Number NumberAt(std::string_view bytes, std::size_t at) {
  if (at > bytes.size() || bytes.size() - at < sizeof(Number)) return 0;
  Number number = 0;
  for (std::size_t i = 0; i < sizeof(Number); ++i)
    number |= static_cast<Number>(static_cast<std::uint8_t>(bytes[at + i])) << 8 * i;
  return number;
}
inline std::uint8_t U8(std::string_view bytes, std::size_t at) {
  return NumberAt<std::uint8_t>(bytes, at);
}
inline std::uint16_t U16(std::string_view bytes, std::size_t at) {
  return NumberAt<std::uint16_t>(bytes, at);
}
inline std::uint32_t U32(std::string_view bytes, std::size_t at) {
  return NumberAt<std::uint32_t>(bytes, at);
}
inline std::uint64_t U64(std::string_view bytes, std::size_t at) {
  return NumberAt<std::uint64_t>(bytes, at);
}

// As much of that range as there is.
inline std::string_view Slice(std::string_view bytes, std::size_t at,
                              std::size_t count = std::string_view::npos) {
  return at < bytes.size() ? bytes.substr(at, count) : std::string_view();
}
inline std::string_view UpToNul(std::string_view bytes) {
  return bytes.substr(0, bytes.find('\0'));
}

// Fewer than `count` at the end of the file and after an error.
inline std::string BytesAt(const File& file, std::uint64_t position, std::size_t count) {
  std::string bytes(count, '\0');
  std::size_t done = 0;
  bytes.resize(file.ReadAt(position, bytes.data(), count, done) == 0 ? done : 0);
  return bytes;
}

}  // namespace archives
