// What a copy takes along beside the contents: links themselves, owner, mode, access list, capabilities and
// the user's extended attributes.
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

#include "platform/files/files.h"
#include "platform/files/host_entry.h"
#include "platform/files/links.h"
#include "platform/host_path.h"

namespace {

IoError BothToHost(std::string_view from, std::string_view to, std::string& source, std::string& target) {
  if (IoError error = ToHost(from, source)) return error;
  return ToHost(to, target);
}

// Copies one extended attribute, or removes it where the source has none: a new file may have inherited an
// access list from its folder.
int CopyAttribute(const std::string& source, const std::string& target, const char* name) {
  ssize_t size = getxattr(source.c_str(), name, nullptr, 0);
  if (size < 0) {
    if (errno == ENODATA) removexattr(target.c_str(), name);
    return errno == ENODATA || errno == EOPNOTSUPP ? 0 : errno;
  }
  std::string value(size, '\0');
  size = getxattr(source.c_str(), name, value.data(), value.size());
  if (size < 0) return errno == ENODATA ? 0 : errno;
  return setxattr(target.c_str(), name, value.data(), size, 0) == 0 ? 0 : errno;
}

}  // namespace

IoError CopyLink(std::string_view from, std::string_view to) {
  std::string source;
  if (IoError error = ToHost(from, source)) return error;
  struct stat status;
  if (lstat(source.c_str(), &status) != 0) return ErrorFromErrno(errno, source.c_str());
  const std::string text = ReadLink(source);
  return text.empty() ? ErrorFromErrno(errno, source.c_str()) : MakeLink(text, to, TimeOf(status.st_mtim));
}

IoError CopyAccess(std::string_view from, std::string_view to) {
  std::string source, target;
  if (IoError error = BothToHost(from, to, source, target)) return error;
  struct stat wanted, status;
  if (stat(source.c_str(), &wanted) != 0) return ErrorFromErrno(errno, source.c_str());
  if (stat(target.c_str(), &status) != 0) return ErrorFromErrno(errno, target.c_str());
  mode_t mode = wanted.st_mode & 07777;
  // The sticky bit of a file tells that it has stored attributes (host_entry.h), so it stays as it is.
  if (S_ISREG(status.st_mode)) mode = (mode & ~S_ISVTX) | (status.st_mode & S_ISVTX);
  if (wanted.st_uid != status.st_uid || wanted.st_gid != status.st_gid) {
    if (chown(target.c_str(), wanted.st_uid, wanted.st_gid) != 0) {
      mode &= ~(S_ISUID | S_ISGID);
      // The group alone can often be kept.
      if (chown(target.c_str(), -1, wanted.st_gid) != 0 && errno != EPERM) return ErrorFromErrno(errno);
    }
  }
  int error = CopyAttribute(source, target, "system.posix_acl_access");
  if (!error && S_ISDIR(wanted.st_mode)) error = CopyAttribute(source, target, "system.posix_acl_default");
  if (chmod(target.c_str(), mode) != 0) return ErrorFromErrno(errno);
  // Capabilities ("cap_net_raw+ep"): chown has removed them, so they come after it. Only root may set them.
  if (const int refused = CopyAttribute(source, target, "security.capability"); refused != EPERM && !error)
    error = refused;
  return error ? ErrorFromErrno(error) : 0;
}

IoError CopyOwner(std::string_view from, std::string_view to) {
  std::string source, target;
  if (IoError error = BothToHost(from, to, source, target)) return error;
  struct stat wanted, status;
  if (stat(source.c_str(), &wanted) != 0) return ErrorFromErrno(errno, source.c_str());
  if (stat(target.c_str(), &status) != 0) return ErrorFromErrno(errno, target.c_str());
  if (wanted.st_uid == status.st_uid && wanted.st_gid == status.st_gid) return 0;
  // The group alone can often be kept.
  if (chown(target.c_str(), wanted.st_uid, wanted.st_gid) == 0) return 0;
  return chown(target.c_str(), -1, wanted.st_gid) == 0 ? 0 : ErrorFromErrno(errno);
}

IoError CopyUserAttributes(std::string_view from, std::string_view to) {
  std::string source, target;
  if (IoError error = BothToHost(from, to, source, target)) return error;
  ssize_t size = listxattr(source.c_str(), nullptr, 0);
  if (size < 0) return errno == EOPNOTSUPP ? 0 : ErrorFromErrno(errno, source.c_str());
  if (size == 0) return 0;
  std::string names(size, '\0');
  size = listxattr(source.c_str(), names.data(), names.size());
  if (size < 0) return ErrorFromErrno(errno, source.c_str());
  for (std::size_t at = 0; at < static_cast<std::size_t>(size); at = names.find('\0', at) + 1) {
    std::string_view name = names.c_str() + at;
    if (!name.starts_with("user.") || name == kStoredAttributes) continue;
    if (int error = CopyAttribute(source, target, names.c_str() + at)) return ErrorFromErrno(error);
  }
  return 0;
}
