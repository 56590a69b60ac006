#include "platform/files/open_folder.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <utility>

#include "platform/clock.h"
#include "platform/files/folders.h"
#include "platform/files/host_entry.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

constexpr int kFolderFlags = O_PATH | O_DIRECTORY | O_CLOEXEC;
constexpr mode_t kOwnerMayAll = 0700, kModeBits = 07777;
// How long an answer of FUSE is trusted. Asking before each file would slow deleting down many times, and no
// user answers a question faster than this.
constexpr int kViewAnswerHoldsMs = 500;

std::size_t NameStart(std::string_view path) {
  return path.find_last_of("\\/") + 1;  // npos + 1 is 0
}

// A FUSE daemon works by paths, and the kernel trusts its last answer for a second. So an open folder may
// have become a link meanwhile, or lie behind one. A stat with AT_STATX_FORCE_SYNC makes the kernel ask again
// and fails for such a folder.
bool AreStillFolders(int folder, dev_t volume) {
  struct stat status, below = {};
  for (std::string above = "."; above.size() < PATH_MAX; above += "/..", below = status) {
    if (!StatWith(folder, above.c_str(), AT_STATX_DONT_SYNC, status)) return errno == EACCES;
    if (status.st_dev != volume || SameNode(status, below)) break;
    if (!StatWith(folder, above.c_str(), AT_STATX_FORCE_SYNC, status)) return false;
  }
  return true;
}

}  // namespace

OpenFolder::~OpenFolder() {
  if (lockedMode_) chmod(HostPath(Reach()).c_str(), *lockedMode_ & kModeBits);
  if (fd_ >= 0) close(fd_);
}

IoError OpenFolder::Open(const HeldPath& folder, bool throughLink) {
  std::string host;
  if (folder.Folder())
    host = NameToHost(folder.Name());
  else if (IoError error = ToHost(folder.Path(), host))
    return error;
  const int parent = folder.Folder() ? folder.Folder()->fd_ : AT_FDCWD;
  fd_ = openat(parent, host.c_str(), kFolderFlags | (throughLink ? 0 : O_NOFOLLOW));
  if (fd_ < 0) return errno == ENOENT ? io::kNoPath : ErrorFromErrno(errno);
  path_ = folder.Path();
  return 0;
}

IoError OpenFolder::OpenAbove(const OpenFolder& child, const Entry& known) {
  const int fd = openat(child.fd_, "..", kFolderFlags);
  if (fd < 0) return ErrorFromErrno(errno);
  struct stat status;
  if (fstat(fd, &status) != 0 || status.st_dev != known.volume || status.st_ino != known.inode) {
    close(fd);
    return io::kNoPath;
  }
  fd_ = fd;
  path_ = child.path_.substr(0, NameStart(child.path_) - 1);
  return 0;
}

std::string OpenFolder::Reach(std::string_view name) const {
  std::string path = CanNameHandles() || fd_ < 0 ? PathOfHandle(fd_) : path_;
  if (!name.empty()) (path += '\\') += name;
  return path;
}

IoError OpenFolder::Stat(Entry& entry) const {
  struct stat status;
  if (fstat(fd_, &status) != 0) return ErrorFromErrno(errno);
  FillEntry(status, entry);
  entry.link = false;
  entry.mode = lockedMode_.value_or(entry.mode);
  ReadStoredAttributes(HostPath(Reach()).c_str(), entry.attr);
  return 0;
}

bool OpenFolder::IsAt(std::string_view path) const {
  std::string host;
  struct stat here, there;
  if (fstat(fd_, &here) != 0 || ToHost(path, host)) return false;
  // A volume with a device of its own (major number not 0) is no FUSE mount of other folders.
  if (major(here.st_dev) == 0 && IsFuse() && NowMs() >= viewAnswerEndsMs_) {
    if (!AreStillFolders(fd_, here.st_dev)) return false;
    viewAnswerEndsMs_ = NowMs() + kViewAnswerHoldsMs;
  }
  // ENAMETOOLONG: so deep that no path reaches it; taken for still there.
  return stat(host.c_str(), &there) == 0 ? SameNode(here, there) : errno == ENAMETOOLONG;
}

bool OpenFolder::IsFuse() const {
  if (struct statfs volume; fuse_ < 0)
    fuse_ = fstatfs(fd_, &volume) == 0 && volume.f_type == FUSE_SUPER_MAGIC;
  return fuse_ > 0;
}

bool OpenFolder::IsMounted() const {
  struct statx status;
  if (statx(fd_, "", AT_EMPTY_PATH | AT_STATX_DONT_SYNC, 0, &status) != 0) return false;
  if (!(status.stx_attributes_mask & STATX_ATTR_MOUNT_ROOT)) return ::IsMounted(path_);
  return status.stx_attributes & STATX_ATTR_MOUNT_ROOT;
}

std::string OpenFolder::RealPath() const {
  if (!IsOpen()) return {};
  // /proc tells it in one step; without /proc realpath goes through all folders.
  const std::string real = CanNameHandles() ? ReadLink(HostOfHandle(fd_)) : std::string();
  return ProgramPath(real.empty() ? ::RealPath(HostPath(Reach())) : real);
}

void OpenFolder::Unlock() {
  struct stat status;
  if (fstat(fd_, &status) != 0 || (status.st_mode & kOwnerMayAll) == kOwnerMayAll) return;
  if (chmod(HostPath(Reach()).c_str(), (status.st_mode & kModeBits) | kOwnerMayAll) == 0)
    lockedMode_ = status.st_mode;
}

IoError OpenFolder::Remove(std::string_view name) const {
  return unlinkat(fd_, NameToHost(name).c_str(), 0) == 0 ? 0 : ErrorFromErrno(errno);
}

void OpenFolder::WithEntry(std::string_view name,
                           const std::function<void(std::string_view path)>& change) const {
  const int fd = openat(fd_, NameToHost(name).c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
  if (fd < 0) return;
  struct stat status;
  if (fstat(fd, &status) == 0 && !S_ISLNK(status.st_mode))
    change(CanNameHandles() ? PathOfHandle(fd) : Reach(name));
  close(fd);
}

HeldPath::HeldPath(std::string path, std::shared_ptr<const OpenFolder> folder)
    : path_(std::move(path)), folder_(std::move(folder)) {
  name_ = path_.substr(NameStart(path_));
}

void HeldPath::Hold() {
  const std::string full = FullPath(path_);
  HeldPath parent;
  parent.path_ = full.substr(0, NameStart(full));
  name_ = full.substr(parent.path_.size());
  // Roots, the null device and what is no host path lie in no folder.
  std::string host, above;
  if (name_.empty() || ToHost(full, host) || IsNullDevice(host) || ToHost(parent.path_, above) ||
      ParentOf(host) != above)
    return;
  auto folder = std::make_shared<OpenFolder>();
  if (folder->Open(parent, true) == 0) folder_ = std::move(folder);
}

std::string HeldPath::Reach() const {
  return folder_ ? folder_->Reach(name_) : path_;
}

bool HeldPath::InPlace() const {
  if (!folder_) return true;
  const std::string full = FullPath(path_);
  return folder_->IsAt(std::string_view(full).substr(0, NameStart(full)));
}
