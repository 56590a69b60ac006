// For tests only: bytes from their hexadecimal form.
#pragma once

#include <string>
#include <string_view>

#include "foundation/text/number_text.h"

namespace archives {

inline std::string FromHex(std::string_view digits) {
  std::string bytes;
  for (; !digits.empty(); digits.remove_prefix(2)) bytes += static_cast<char>(HexToByte(digits));
  return bytes;
}

}  // namespace archives
