#include "platform/files/changing.h"

#include <fcntl.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "platform/files/host_entry.h"
#include "platform/files/locks.h"
#include "platform/files/new_file.h"
#include "platform/files/open_folder.h"
#include "platform/host_path.h"

namespace {

int RenameWithoutReplacing(const char* from, const char* to) {
  if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return 0;
  if (errno != EINVAL && errno != ENOSYS) return errno;
  // The volume knows no RENAME_NOREPLACE, but link() refuses an existing name. This is done with our own
  // hidden files only: under a user's name, unlink() could delete a file that has just taken that name, and
  // FUSE and NFS leave a file ".fuse_hidden..." or ".nfs..." behind when an open one loses a name.
  if (IsOwnHiddenName(LastName(from))) {
    if (link(from, to) == 0) {
      unlink(from);
      return 0;
    }
    if (errno == EEXIST) return EEXIST;
  }
  // Else look and rename, under a lock that all our operations take for this name. The slash in the lock's
  // name keeps it apart from the lock on the entry itself, which the caller may hold.
  const std::string turn = "/" + NameFromHost(LastName(to));
  int error = EBUSY;
  (void)NameLock().With(turn, turn, [&] {
    struct stat status;
    error = lstat(to, &status) == 0 ? EEXIST : errno == ENOENT && rename(from, to) == 0 ? 0 : errno;
    return 0;
  });
  return error;
}

// A change of case on a volume that ignores case, which takes both names for one. `between` is a hidden name.
int RenameCase(const std::string& from, const std::string& between, const std::string& to) {
  int error = RenameWithoutReplacing(from.c_str(), between.c_str());
  if (error) return error;
  error = RenameWithoutReplacing(between.c_str(), to.c_str());
  if (error) RenameWithoutReplacing(between.c_str(), from.c_str());
  return error;
}

IoError RenameError(int error, const std::string& from, const std::string& to) {
  struct stat status;
  if (error == ENOENT || error == ENOTDIR) {
    if (lstat(from.c_str(), &status) != 0) return ErrorFromErrno(errno, from.c_str());
    if (stat(ParentOf(to).c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return io::kNoPath;
    return error == ENOENT ? io::kBadName : io::kDenied;  // exFAT through FUSE does not find a name with ":"
  }
  // A folder into itself, as against a name that the volume refuses.
  if (error == EINVAL && to.starts_with(from + "/")) return io::kDenied;
  return ErrorFromErrno(error);
}

// chmod. FAT knows only "read-only" and refuses a mode with some of the write bits.
IoError ChangeMode(const char* host, mode_t mode) {
  if (chmod(host, mode) == 0) return 0;
  if (errno == EPERM && (mode & 0222) && chmod(host, mode | 0222) == 0) return 0;
  return ErrorFromErrno(errno, host);
}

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

IoError Rename(std::string_view from, std::string_view to) {
  std::string source, target;
  if (IoError error = ToHost(from, source)) return error;
  if (IoError error = ToHost(to, target)) return error;
  if (IsNullDevice(source) || IsNullDevice(target)) return io::kDenied;
  int error = RenameWithoutReplacing(source.c_str(), target.c_str());
  // Moving a folder into another one changes its "..", so it must be writable itself.
  if (OpenFolder folder; error == EACCES && folder.Open(from) == 0) {
    folder.Unlock();
    if (folder.IsUnlocked()) error = RenameWithoutReplacing(source.c_str(), target.c_str());
  }
  if (error == EEXIST && IsSameEntry(source, target))
    error = LastName(source) == LastName(target)
                ? 0
                : RenameCase(source, HostPath(HiddenNameBeside(FullPath(to))), target);
  return error ? RenameError(error, source, target) : 0;
}

IoError Replace(std::string_view from, std::string_view to, bool evenReadOnly) {
  std::string source, target;
  if (IoError error = ToHost(from, source)) return error;
  if (IoError error = ToHost(to, target)) return error;
  if (IsNullDevice(source) || IsNullDevice(target)) return io::kDenied;
  struct stat sourceStatus, targetStatus;
  bool exists = lstat(target.c_str(), &targetStatus) == 0;
  if (exists && !evenReadOnly && LacksWriteBits(targetStatus)) return io::kDenied;
  const auto isTwin = [&] {
    return exists && lstat(source.c_str(), &sourceStatus) == 0 && SameNode(sourceStatus, targetStatus);
  };
  const bool twins = isTwin();
  if (twins && IsSameEntry(source, target)) return Rename(from, to);
  if (exists && S_ISDIR(targetStatus.st_mode)) return io::kDenied;  // rename() would replace an empty folder
  if (rename(source.c_str(), target.c_str()) == 0) {
    // For two hard links of one file rename() does nothing and reports success, so the source is removed
    // here. Equal inode numbers alone do not prove that they are hard links (see AreTwoFolders): the second
    // look after rename() does.
    if (!twins || !isTwin() || unlink(source.c_str()) == 0 || errno == ENOENT) return 0;
    return ErrorFromErrno(errno, source.c_str());
  }
  if (exists && (errno == ENOTDIR || errno == EISDIR || errno == EEXIST || errno == ENOTEMPTY))
    return io::kDenied;
  return RenameError(errno, source, target);
}

IoError Remove(std::string_view path, bool evenReadOnly) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (IsNullDevice(host)) return 0;
  struct stat status;
  if (!evenReadOnly && lstat(host.c_str(), &status) == 0 && LacksWriteBits(status)) return io::kDenied;
  return unlink(host.c_str()) == 0 ? 0 : ErrorFromErrno(errno, host.c_str());
}

IoError SetAttributes(std::string_view path, std::uint8_t attributes) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (IsNullDevice(host)) return 0;
  struct stat status;
  if (stat(host.c_str(), &status) != 0) return ErrorFromErrno(errno, host.c_str());
  if (!S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode)) return 0;

  std::uint8_t stored = DefaultAttributes(status);
  if (MayStoreAttributes(status)) ReadStoredAttributes(host.c_str(), stored);
  mode_t before = status.st_mode & 07777, mode = before;
  IoError error = 0;
  if (stored != (attributes & kStorable)) {
    // setxattr needs a write bit.
    if (LacksWriteBits(status) && (error = ChangeMode(host.c_str(), mode |= 0200))) return error;
    bool kept = false;
    error = StoreAttributes(host.c_str(), status, attributes, kept);
    if (S_ISREG(status.st_mode) && !error) mode = kept ? mode | S_ISVTX : mode & ~S_ISVTX;
  }
  if (S_ISREG(status.st_mode)) {
    if (attributes & attr::kReadOnly) {
      mode &= ~0222;
    } else if ((mode & 0222) == 0) {
      mode |= 0200;
    }
    IoError modeError = 0;
    if (mode != before || LacksWriteBits(status)) modeError = ChangeMode(host.c_str(), mode);
    if (!error) error = modeError;
  }
  return error;
}

IoError SetTime(std::string_view path, FileTime modified) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (IsNullDevice(host)) return 0;
  struct stat status;
  const bool done =
      stat(host.c_str(), &status) == 0 && SetTimes(AT_FDCWD, host.c_str(), 0, modified, status.st_atim);
  return done ? 0 : ErrorFromErrno(errno, host.c_str());
}

IoError SetMode(std::string_view path, std::uint32_t mode) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (IsNullDevice(host)) return 0;
  struct stat status;
  if (stat(host.c_str(), &status) != 0) return ErrorFromErrno(errno, host.c_str());
  mode &= 07777;
  if (S_ISREG(status.st_mode)) mode = (mode & ~S_ISVTX) | (status.st_mode & S_ISVTX);
  return chmod(host.c_str(), mode) == 0 ? 0 : ErrorFromErrno(errno, host.c_str());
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

bool CanCreateIn(std::string_view folder) {
  std::string host;
  return ToHost(folder, host) == 0 && faccessat(AT_FDCWD, host.c_str(), W_OK | X_OK, AT_EACCESS) == 0;
}
