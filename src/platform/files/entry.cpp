#include "platform/files/entry.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/sysmacros.h>
#include <sys/xattr.h>

#include <algorithm>
#include <cerrno>

#include "platform/drives/volumes.h"
#include "platform/files/folder_mark.h"
#include "platform/files/host_entry.h"
#include "platform/host_path.h"
#include "platform/unicode.h"

namespace {

constexpr FileTime kSecond = 1'000'000'000;
constexpr FileTime kMostSeconds = 9'200'000'000, kMostNanoseconds = kMostSeconds * kSecond;

constexpr std::uint8_t kLetters[][2] = {{'h', attr::kHidden}, {'s', attr::kSystem}, {'a', attr::kArchive}};

bool ListsBoth(const std::string& folder, std::string_view a, std::string_view b) {
  DIR* listing = opendir(folder.c_str());
  int found = listing ? 0 : 2;  // a folder that cannot be listed: taken for two entries
  while (dirent* each = found < 2 ? readdir(listing) : nullptr)
    found += each->d_name == a || each->d_name == b;
  if (listing) closedir(listing);
  return found == 2;
}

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

bool IsSameFile(const std::string& a, const std::string& b) {
  struct stat first, second;
  if (stat(a.c_str(), &first) != 0 || stat(b.c_str(), &second) != 0) return false;
  if (SameNode(first, second)) return true;
  if (first.st_dev != second.st_dev) return false;
  const std::string one = RealPath(a), other = RealPath(b);
  return one != other && SpellingKey(one) == SpellingKey(other) && IsSameEntry(one, other);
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

std::uint8_t DefaultAttributes(const struct stat& status) {
  return S_ISDIR(status.st_mode) ? 0 : attr::kArchive;
}

std::string_view LastName(const std::string& host) {
  return std::string_view(host).substr(host.rfind('/') + 1);
}

// Two names of one file (hard links) are two entries, one name in two spellings (a volume that ignores case)
// is one. FUSE gives each spelling an inode number of its own, so the listing decides.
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
  status.st_uid = known.stx_uid;
  status.st_gid = known.stx_gid;
  status.st_rdev = makedev(known.stx_rdev_major, known.stx_rdev_minor);
  status.st_size = known.stx_size;
  status.st_blksize = known.stx_blksize;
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
  entry.changed = TimeOf(status.st_ctim);
  entry.mode = S_ISREG(status.st_mode) ? status.st_mode & ~S_ISVTX : status.st_mode;
  entry.hardLinks = status.st_nlink;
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

SecondLook LookAgain(std::string_view path, const Entry& seen, Entry& now) {
  if (StatItself(path, now) != 0) return SecondLook::Gone;
  // ctime shows a change also when the program has put mtime back. Making or deleting a hard link changes
  // ctime, too, and says nothing about the contents: hard links are moved one by one.
  bool touched = !seen.link && now.changed != seen.changed && now.hardLinks == seen.hardLinks;
  Volume volume;
  if ((touched || now.inode != seen.inode) && VolumeOf(ProgramPath(ParentOf(HostPath(path))), volume) == 0 &&
      !volume.NumbersLast()) {
    now.inode = seen.inode;
    touched = false;
  }
  if (now.link != seen.link || now.IsFolder() != seen.IsFolder() || !Unchanged(seen, now))
    return SecondLook::Changed;
  return touched ? SecondLook::Touched : SecondLook::Same;
}

bool StillThere(std::string_view path, const Entry& seen) {
  Entry now;
  return LookAgain(path, seen, now) == SecondLook::Same;
}

bool ChangedSince(std::string_view path, const Entry& seen) {
  Entry now;
  const SecondLook look = LookAgain(path, seen, now);
  return look == SecondLook::Touched || look == SecondLook::Changed;
}

bool OnSameMount(std::string_view a, std::string_view b) {
  const auto look = [](std::string_view path, struct statx& status) {
    return statx(AT_FDCWD, HostPath(path).c_str(), 0, STATX_MNT_ID, &status) == 0 &&
           (status.stx_mask & STATX_MNT_ID);
  };
  struct statx first, second;
  return look(a, first) && look(b, second) && first.stx_mnt_id == second.stx_mnt_id;
}

std::string SpellingKey(std::string_view path) {
  std::string key;
  for (const char c : FoldCase(Decomposed(path)) + '/') {
    if (c == '/' || c == '\\') key.resize(key.find_last_not_of('.') + 1);
    key += c;
  }
  return key;
}
