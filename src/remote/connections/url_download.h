// One URL fetched into one local file, for the quick-connect box and for the queue. It runs in a worker.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "remote/transport.h"

namespace remote {

// One name, whatever the URL's escapes say; nothing when it gives none.
std::optional<std::string> LocalNameOfUrl(std::string_view url);

struct UrlDownload {
  std::string url;
  std::string local;  // a full path; when it exists the user is asked, and the old file is kept until the end
  int firewall = 0;
  std::string headers = {};  // whole lines, for the URL's own host only
};
struct UrlResult {
  TransferResult result;   // Done, Failed or Aborted
  std::string error = {};  // for the user; it stands in the log already
  bool exists = false;     // the local file, and nobody may be asked about it
};
// Follows redirects, asks for logins, and resumes a transfer that breaks off.
UrlResult DownloadUrl(const UrlDownload& download, const TransportJob& job);

}  // namespace remote
