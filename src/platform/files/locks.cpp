#include "platform/files/locks.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "platform/clock.h"
#include "platform/host_path.h"
#include "platform/unicode.h"

namespace {

constexpr int kLockWaitMs = 10'000;

std::string LockPath(std::string_view name) {
  char file[32];
  snprintf(file, sizeof file, "/%016llx.lock", static_cast<unsigned long long>(StableHash(name)));
  return KnownHostDir(Known::Runtime) + file;
}

// The last holder deletes the lock's file. Who was waiting for it then holds a lock on a deleted file, which
// excludes nobody: he must open it anew.
bool IsStillThere(int fd, const std::string& path) {
  struct stat open, named;
  return fstat(fd, &open) == 0 && stat(path.c_str(), &named) == 0 && open.st_ino == named.st_ino;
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

// FNV-1a. std::hash may differ between two builds of the program that run side by side.
std::uint64_t StableHash(std::string_view text) {
  std::uint64_t hash = 0xCBF29CE484222325;
  for (unsigned char byte : text) hash = (hash ^ byte) * 0x100000001B3;
  return hash;
}

FileLock::FileLock(FileLock&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}

FileLock& FileLock::operator=(FileLock&& other) noexcept {
  std::swap(fd_, other.fd_);
  return *this;
}

FileLock::~FileLock() {
  Release();
}

IoError FileLock::Take(std::string_view name, Kind kind, int waitMs) {
  Release();
  std::string path = LockPath(name);
  std::int64_t end = NowMs() + waitMs;
  do {
    int fd = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (fd < 0) return ErrorFromErrno(errno, path.c_str());
    if (flock(fd, (kind == Kind::Shared ? LOCK_SH : LOCK_EX) | LOCK_NB) == 0) {
      if (IsStillThere(fd, path)) {
        fd_ = fd;
        return 0;
      }
      close(fd);
      continue;
    }
    int error = errno;
    close(fd);
    if (error != EWOULDBLOCK && error != EINTR) return ErrorFromErrno(error);
    if (NowMs() >= end) return io::kInUse;
    Sleep(10);
  } while (true);
}

void FileLock::Release() {
  int fd = std::exchange(fd_, -1);
  if (fd < 0) return;
  if (flock(fd, LOCK_EX | LOCK_NB) == 0) unlink(ReadLink(HostOfHandle(fd)).c_str());
  close(fd);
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
