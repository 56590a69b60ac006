// One entry of a server's listing.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/dos_time.h"

namespace remote {

constexpr std::uint64_t kUnknownSize = ~std::uint64_t{0};  // never to be used as a number
constexpr std::uint8_t kRemoteLink = 0x40;                 // beside attr::kFolder
constexpr DosTime kUnknownDate = 0xFFFFFFFF;
constexpr DosTime kUnknownTimeOfDay = 0x0780;  // as the lower half of a date: minute 60

constexpr bool IsDateOnly(DosTime time) {
  return HasDate(time) && (time & 0xFFFF) == kUnknownTimeOfDay;
}

struct ListEntry {
  std::string name;  // from a parser the server's bytes, in a Listing the program's spelling; "": no entry
  std::uint64_t size = kUnknownSize;
  DosTime time = kUnknownDate;
  std::uint16_t mode = 0;  // the nine Unix bits; 0 when the line has none
  std::uint8_t attr = 0;
  std::string unreadLine = {};  // without a name: what the parser made nothing of

  bool IsFolder() const { return attr & attr::kFolder; }
  bool IsLink() const { return attr & kRemoteLink; }
};

}  // namespace remote
