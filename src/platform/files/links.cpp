#include "platform/files/links.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/host_path.h"

IoError MakeLink(std::string_view text, std::string_view path, FileTime modified) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (text.empty() || text.find('\0') != text.npos) return io::kBadName;
  if (symlink(std::string(text).c_str(), host.c_str()) != 0) {
    if (errno == EPERM || errno == EOPNOTSUPP) return io::kNotSupported;
    return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno, host.c_str());
  }
  constexpr FileTime kSecond = 1'000'000'000;
  const timespec times[2] = {{0, UTIME_OMIT}, {modified / kSecond, modified % kSecond}};
  if (modified > 0) utimensat(AT_FDCWD, host.c_str(), times, AT_SYMLINK_NOFOLLOW);
  return 0;
}
