#include "platform/files/flushing.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <set>
#include <utility>

#include "platform/host_path.h"

namespace {

// So many files are flushed one by one. For more it is quicker to flush the whole volume, though that also
// waits for what other programs have written.
constexpr std::size_t kMostOneByOne = 16;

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

}  // namespace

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
