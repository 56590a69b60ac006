#include "platform/files/links.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/files/host_entry.h"
#include "platform/host_path.h"

IoError MakeLink(std::string_view text, std::string_view path, FileTime modified) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (text.empty() || text.find('\0') != text.npos) return io::kBadName;
  if (symlink(std::string(text).c_str(), host.c_str()) != 0) {
    if (errno == EPERM || errno == EOPNOTSUPP) return io::kNotSupported;
    return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno, host.c_str());
  }
  if (modified > 0) SetTimes(AT_FDCWD, host.c_str(), AT_SYMLINK_NOFOLLOW, modified);
  return 0;
}
