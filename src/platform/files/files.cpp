#include "platform/files/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/sysmacros.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "platform/drives/volumes.h"
#include "platform/files/host_entry.h"
#include "platform/files/moving.h"
#include "platform/files/open_folder.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr FileTime kSecond = 1'000'000'000;
constexpr FileTime kMostSeconds = 9'200'000'000, kMostNanoseconds = kMostSeconds * kSecond;

constexpr std::uint8_t kLetters[][2] = {{'h', attr::kHidden}, {'s', attr::kSystem}, {'a', attr::kArchive}};

std::uint8_t DefaultAttributes(const struct stat& status) {
  return S_ISDIR(status.st_mode) ? 0 : attr::kArchive;
}

std::string_view LastName(const std::string& host) {
  return std::string_view(host).substr(host.rfind('/') + 1);
}

bool ListsBoth(const std::string& folder, std::string_view a, std::string_view b) {
  DIR* listing = opendir(folder.c_str());
  int found = listing ? 0 : 2;  // a folder that cannot be listed: taken for two entries
  while (dirent* each = found < 2 ? readdir(listing) : nullptr)
    found += each->d_name == a || each->d_name == b;
  if (listing) closedir(listing);
  return found == 2;
}

bool IsSameFile(const std::string& a, const std::string& b);

// Whether two folders with equal device and inode numbers are different ones. A FUSE or network mount that
// shows several volumes (mergerfs, an exported tree) gives them all one device number, and their inode
// numbers may be equal.
bool AreTwoFolders(const std::string& a, const std::string& b) {
  if (a == b) return false;
  const std::string one = ProgramPath(RealPath(a)), other = ProgramPath(RealPath(b));
  Volume volume;
  if (one == other || VolumeOf(one, volume) != 0 || volume.ShowsOwnFilesOnly()) return false;
  if (const FolderMark mark(one); !mark.Name().empty()) return !mark.ShowsIn(other);
  const FolderMark mark(other);
  return !mark.Name().empty() && !mark.ShowsIn(one);
}

// Whether both paths name one entry of one folder: two names of one file (hard links) are two entries, one
// name in two spellings (a volume that ignores case) is one. FUSE gives each spelling an inode number of its
// own, so the listing decides.
bool IsSameEntry(const std::string& a, const std::string& b) {
  struct stat first, second;
  if (lstat(a.c_str(), &first) != 0 || lstat(b.c_str(), &second) != 0 || first.st_dev != second.st_dev)
    return false;
  const bool sameNode = SameNode(first, second);
  const bool spelledAlike = SpellingKey(LastName(a)) == SpellingKey(LastName(b));
  if (!sameNode && !spelledAlike) return false;
  if (!IsSameFile(ParentOf(a), ParentOf(b)) || AreTwoFolders(ParentOf(a), ParentOf(b))) return false;
  if (LastName(a) == LastName(b)) return true;
  // A pool of disks (mergerfs) may show two files of one folder with equal inode numbers, so their names must
  // be alike, too.
  if (sameNode && spelledAlike && (S_ISDIR(first.st_mode) || first.st_nlink == 1)) return true;
  return !ListsBoth(ParentOf(a), LastName(a), LastName(b));
}

bool IsSameFile(const std::string& a, const std::string& b) {
  struct stat first, second;
  if (stat(a.c_str(), &first) != 0 || stat(b.c_str(), &second) != 0) return false;
  if (SameNode(first, second)) return true;
  if (first.st_dev != second.st_dev) return false;
  const std::string one = RealPath(a), other = RealPath(b);
  return one != other && SpellingKey(one) == SpellingKey(other) && IsSameEntry(one, other);
}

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

// A change of case on a volume that ignores case goes through a free third name.
int RenameCase(const std::string& from, const std::string& to) {
  for (int i = 0; i < 100; ++i) {
    std::string between = ParentOf(to) + "/.zarvane-" + std::to_string(getpid()) + "-" + std::to_string(i);
    int error = RenameWithoutReplacing(from.c_str(), between.c_str());
    if (error == EEXIST) continue;
    if (error != 0) return error;
    error = RenameWithoutReplacing(between.c_str(), to.c_str());
    if (error != 0) RenameWithoutReplacing(between.c_str(), from.c_str());
    return error;
  }
  return EEXIST;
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

// `kept`: the attribute exists now. On volumes without extended attributes that is false, and no error.
IoError StoreAttributes(const char* host, const struct stat& status, std::uint8_t attributes, bool& kept) {
  std::string text;
  for (auto [letter, bit] : kLetters)
    if (attributes & bit) text += static_cast<char>(letter);
  kept = false;
  if ((attributes & kStorable) == DefaultAttributes(status)) {
    bool gone = removexattr(host, kStoredAttributes) == 0 || errno == ENODATA || errno == EOPNOTSUPP;
    return gone ? 0 : ErrorFromErrno(errno, host);
  }
  kept = setxattr(host, kStoredAttributes, text.data(), text.size(), 0) == 0;
  return kept || errno == EOPNOTSUPP ? 0 : ErrorFromErrno(errno, host);
}

bool TakeAttributes(const char* text, ssize_t length, std::uint8_t& attributes) {
  if (length < 0) return errno != EOPNOTSUPP;
  attributes &= ~kStorable;
  for (const auto& [letter, bit] : kLetters)
    if (std::string_view(text, length).find(static_cast<char>(letter)) != std::string_view::npos)
      attributes |= bit;
  return true;
}

}  // namespace

FileTime TimeOf(const timespec& time) {
  constexpr FileTime kMostBeyond = INT64_MAX - kMostNanoseconds;
  if (time.tv_sec >= kMostSeconds)
    return kMostNanoseconds + std::min(time.tv_sec - kMostSeconds, kMostBeyond);
  if (time.tv_sec < -kMostSeconds)
    return -kMostNanoseconds + std::max(time.tv_sec + kMostSeconds, -kMostBeyond);
  return time.tv_sec * kSecond + time.tv_nsec;
}

bool SetTimes(int at, const char* name, int flags, FileTime modified, timespec accessed) {
  timespec times[2] = {accessed, HostTime(modified)};
  const auto set = [&] { return (name ? utimensat(at, name, times, flags) : futimens(at, times)) == 0; };
  if (set()) return true;
  times[0] = {0, UTIME_OMIT};  // some volumes refuse to set atime, but take mtime
  return set();
}

timespec HostTime(FileTime time) {
  if (time >= kMostNanoseconds) return {kMostSeconds + (time - kMostNanoseconds), 0};
  if (time < -kMostNanoseconds) return {-kMostSeconds + (time + kMostNanoseconds), 0};
  const FileTime seconds = time / kSecond, rest = time % kSecond;
  return rest < 0 ? timespec{seconds - 1, rest + kSecond} : timespec{seconds, rest};
}

bool StatWith(int folder, const char* name, int flags, struct stat& status) {
  struct statx known;
  if (statx(folder, name, flags, STATX_BASIC_STATS, &known) != 0) return false;
  const auto time = [](const statx_timestamp& at) { return timespec{at.tv_sec, at.tv_nsec}; };
  status.st_mode = known.stx_mode;
  status.st_nlink = known.stx_nlink;
  status.st_size = known.stx_size;
  status.st_blocks = known.stx_blocks;
  status.st_mtim = time(known.stx_mtime);
  status.st_atim = time(known.stx_atime);
  status.st_ctim = time(known.stx_ctime);
  status.st_dev = makedev(known.stx_dev_major, known.stx_dev_minor);
  status.st_ino = known.stx_ino;
  return true;
}

void FillEntry(const struct stat& status, Entry& entry) {
  entry.attr = S_ISDIR(status.st_mode) ? attr::kFolder : LacksWriteBits(status) ? attr::kReadOnly : 0;
  entry.size = S_ISDIR(status.st_mode) ? 0 : status.st_size;
  entry.allocated = status.st_blocks * 512ULL;
  entry.modified = TimeOf(status.st_mtim);
  entry.accessed = TimeOf(status.st_atim);
  entry.touched = TimeOf(status.st_ctim);
  entry.mode = S_ISREG(status.st_mode) ? status.st_mode & ~S_ISVTX : status.st_mode;
  entry.names = status.st_nlink;
  entry.volume = status.st_dev;
  entry.inode = status.st_ino;
}

bool LacksWriteBits(const struct stat& status) {
  return S_ISREG(status.st_mode) && (status.st_mode & 0222) == 0;
}

bool ReadStoredAttributes(const char* host, std::uint8_t& attributes) {
  char text[8];
  return TakeAttributes(text, getxattr(host, kStoredAttributes, text, sizeof text), attributes);
}

bool ReadStoredAttributes(int fd, std::uint8_t& attributes) {
  char text[8];
  return TakeAttributes(text, fgetxattr(fd, kStoredAttributes, text, sizeof text), attributes);
}

IoError Stat(std::string_view path, Entry& entry) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  struct stat status;
  if (lstat(host.c_str(), &status) != 0) return ErrorFromErrno(errno, host.c_str());
  entry.link = S_ISLNK(status.st_mode);
  struct stat target;
  if (entry.link && stat(host.c_str(), &target) == 0) status = target;
  FillEntry(status, entry);
  entry.attr |= DefaultAttributes(status);
  if (MayStoreAttributes(status)) ReadStoredAttributes(host.c_str(), entry.attr);
  entry.name = IsNullDevice(host) ? "nul" : NameFromHost(LastName(host));
  return 0;
}

IoError StatItself(std::string_view path, Entry& entry) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  struct stat status;
  if (!StatWith(AT_FDCWD, host.c_str(), AT_SYMLINK_NOFOLLOW | AT_STATX_FORCE_SYNC, status))
    return ErrorFromErrno(errno, host.c_str());
  FillEntry(status, entry);
  entry.link = S_ISLNK(status.st_mode);
  return 0;
}

bool SameFile(std::string_view a, std::string_view b) {
  std::string first, second;
  return ToHost(a, first) == 0 && ToHost(b, second) == 0 && IsSameFile(first, second);
}

bool SameEntry(std::string_view a, std::string_view b) {
  std::string first, second;
  return ToHost(a, first) == 0 && ToHost(b, second) == 0 && IsSameEntry(first, second);
}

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
    error = LastName(source) == LastName(target) ? 0 : RenameCase(source, target);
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

bool CanCreateIn(std::string_view folder) {
  std::string host;
  return ToHost(folder, host) == 0 && faccessat(AT_FDCWD, host.c_str(), W_OK | X_OK, AT_EACCESS) == 0;
}
