#include "platform/files/link_text.h"

#include <cerrno>

#include "platform/files/host_entry.h"
#include "platform/host_path.h"

IoError ReadLinkText(std::string_view path, std::string& text, Entry& link) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  struct stat status;
  if (lstat(host.c_str(), &status) != 0) return ErrorFromErrno(errno, host.c_str());
  if (!S_ISLNK(status.st_mode)) return io::kDenied;
  text = ReadLink(host);
  if (text.empty()) return ErrorFromErrno(errno, host.c_str());
  FillEntry(status, link);
  link.link = true;
  return 0;
}
