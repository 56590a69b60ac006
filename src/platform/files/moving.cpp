#include "platform/files/moving.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <random>
#include <set>
#include <utility>

#include "platform/drives/volumes.h"
#include "platform/files/folders.h"
#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// So many files are flushed one by one. For more it is quicker to flush the whole volume, though that also
// waits for what other programs have written.
constexpr std::size_t kMostOneByOne = 16;
constexpr int kLockWaitMs = 10'000;

// fsync of one file or folder; returns errno, or 0.
int FlushOne(const std::string& host) {
  const int fd = open(host.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY | O_NOFOLLOW);
  if (fd < 0) return errno == ENOENT || errno == ENOTDIR || errno == ELOOP ? 0 : errno;
  const int error = fsync(fd) == 0 || errno == EINVAL ? 0 : errno;
  close(fd);
  return error;
}

// Whether syncfs() works on this volume: the kernel does not pass it on to a FUSE daemon.
bool FlushesAsAWhole(int fd) {
  struct statfs volume;
  return fstatfs(fd, &volume) == 0 && volume.f_type != FUSE_SUPER_MAGIC;
}

// Whether one fsync flushes all: a FUSE daemon that drives a disk (ntfs-3g) syncs the whole device for any
// file.
bool FlushesAllWithOne(int fd) {
  struct stat status;
  return !FlushesAsAWhole(fd) && fstat(fd, &status) == 0 && major(status.st_dev) != 0;
}

// The byte of the lock file that stands for a name.
off_t ByteOf(std::string_view name) {
  return static_cast<off_t>(StableHash(FoldCase(name)) >> 2);
}

bool LockByte(int fd, off_t byte) {
  struct flock range = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = byte, .l_len = 1, .l_pid = 0};
  for (int waited = 0; waited < kLockWaitMs; ++waited) {
    if (fcntl(fd, F_OFD_SETLK, &range) == 0 || (errno != EAGAIN && errno != EACCES)) return true;
    usleep(1000);
  }
  return false;
}

}  // namespace

SecondLook LookAgain(std::string_view path, const Entry& seen, Entry& now) {
  if (StatItself(path, now) != 0) return SecondLook::Gone;
  // ctime shows a change also when the program has put mtime back. Making or deleting a hard link changes
  // ctime, too, and says nothing about the contents: hard links are moved one by one.
  bool touched = !seen.link && now.touched != seen.touched && now.names == seen.names;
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

FolderMark::FolderMark(std::string_view folder, Kind kind) : kind_(kind) {
  std::random_device chance;
  const std::string name = HiddenNameWith(std::uniform_int_distribution<std::uint64_t>()(chance));
  path_ = std::string(folder) + "\\" + name;
  File file;
  const IoError error = kind == Kind::Folder ? MakeDir(path_.Reach(), 0700)
                                             : file.Open(path_.Reach(), Access::Write, How::CreateNew, 0600);
  // Not empty: a caching mount (rclone) uploads an empty file only some time after it was closed, and would
  // bring a deleted mark back.
  if (file.IsOpen()) (void)file.Write("\n", 1);
  if (!error) name_ = name;
}

FolderMark::~FolderMark() {
  if (!name_.empty()) (void)(kind_ == Kind::Folder ? RemoveDir(path_.Reach()) : Remove(path_.Reach(), true));
}

IoError FolderMark::LookIn(std::string_view folder) const {
  Entry entry;
  return name_.empty() ? io::kDenied : StatItself(std::string(folder) + "\\" + name_, entry);
}

std::optional<bool> FolderMark::GoesAlsoFrom(std::string_view folder) {
  if (name_.empty()) return false;
  const HeldPath there(std::string(folder) + "\\" + name_);
  if (IoError error = MakeDir(there.Reach(), 0700)) return error == io::kAlreadyExists;
  if (RemoveDir(path_.Reach()) == 0) name_.clear();
  const IoError error = RemoveDir(there.Reach());
  return !error || error == io::kNotFound ? std::optional(error != 0) : std::nullopt;
}

Unflushed::~Unflushed() {
  if (volume_ >= 0) close(volume_);
}

void Unflushed::Add(std::string_view path) {
  hosts_.push_back(HostPath(path));
  if (volume_ < 0) volume_ = open(ParentOf(hosts_.back()).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

IoError Unflushed::Flush() {
  std::vector<std::string> hosts = std::exchange(hosts_, {});
  if (hosts.size() > 1 && FlushesAllWithOne(volume_)) hosts = {hosts.back()};
  if (hosts.size() <= kMostOneByOne || !FlushesAsAWhole(volume_)) {
    std::set<std::string> folders;
    for (const std::string& host : hosts) folders.insert(ParentOf(host));
    hosts.insert(hosts.end(), folders.begin(), folders.end());
    bool unreadable = false;
    for (const std::string& host : hosts) {
      const int error = FlushOne(host);
      if (error && error != EACCES) return ErrorFromErrno(error);
      unreadable |= error == EACCES;
    }
    if (!unreadable) return 0;
  }
  if (volume_ >= 0) return syncfs(volume_) == 0 ? 0 : ErrorFromErrno(errno);
  sync();  // the user may write to this folder but not open it
  return 0;
}

NameLock::~NameLock() {
  if (fd_ >= 0) close(fd_);
}

// False when somebody keeps a name for seconds. Where the system gives no lock at all, true: the work goes on
// without.
bool NameLock::Take(std::string_view name, std::string_view otherName) {
  if (fd_ < 0)
    fd_ = open((KnownHostDir(Known::Runtime) + "/names").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW,
               0600);
  const off_t one = ByteOf(name), other = ByteOf(otherName);
  // In ascending order, so that two operations never wait for each other.
  return LockByte(fd_, std::min(one, other)) && (one == other || LockByte(fd_, std::max(one, other)));
}

void NameLock::Release() {
  struct flock all = {.l_type = F_UNLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
  fcntl(fd_, F_OFD_SETLK, &all);
}

IoError MakeHardLink(std::string_view file, std::string_view path) {
  if (link(HostPath(file).c_str(), HostPath(path).c_str()) == 0) return 0;
  return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno);
}
