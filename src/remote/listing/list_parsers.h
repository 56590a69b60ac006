// The built-in formats of FTP listings: pure functions from a line to an entry.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "remote/listing/list_entry.h"

namespace remote {

enum class ServerType {
  Automatic = 0,  // the first line that a parser understands decides
  Unix = 1,
  Vms = 2,
  Dos = 3,
  Mvs = 4,
  Qvt = 5,
  Ncsa = 6,
  Chameleon = 7,
  WindowsNt = 8,
  Os400 = 17,
  Bs2000 = 18,
  SectorList = 19,
  UnixLongTime = 20,  // "ls -lT": with seconds and the year
};
ServerType DetectServerType(std::string_view systReply);

// A format that is recognised goes into `type` and holds for the following lines. `today` gives the year to
// dates without one.
ListEntry ParseFtpListLine(std::string_view line, ServerType& type, const TDosTimeRec& today);

std::vector<std::string_view> ListingLines(std::string_view raw);  // without the empty ones
// An entry for each line, by the templates where there are any. False: the sizes are not exact.
bool ParseFtpListing(std::string_view raw, ServerType& type, const std::vector<std::string>& templates,
                     const TDosTimeRec& today, std::vector<ListEntry>& entries);

}  // namespace remote
