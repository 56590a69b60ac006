#include "remote/connection_settings.h"

#include "foundation/text/number_text.h"
#include "platform/ascii.h"
#include "remote/dial.h"

namespace remote {

KeepAlive KeepAlive::FromText(std::string_view text) {
  const std::size_t comma = text.find(',');
  if (comma == text.npos) return {};
  return {ParseInteger(text.substr(0, comma)).value_or(0), std::string(text.substr(comma + 1))};
}

std::string KeepAlive::Text() const {
  return seconds ? std::to_string(seconds) + "," + command : "";
}

bool ConnectionSettings::IsAnonymous() const {
  return SameNoCase(username, "anonymous");
}

bool ConnectionSettings::SameAccount(const ConnectionSettings& other) const {
  const HostAndPort mine = SplitHost(hostname, kFtpPort), theirs = SplitHost(other.hostname, kFtpPort);
  return SameNoCase(mine.name, theirs.name) && mine.port == theirs.port &&
         (username == other.username || (IsAnonymous() && other.IsAnonymous()));
}

}  // namespace remote
