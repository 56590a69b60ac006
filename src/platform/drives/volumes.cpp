#include "platform/drives/volumes.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <thread>

#include "platform/drives/drive_map.h"
#include "platform/drives/mount_table.h"
#include "platform/host_path.h"
#include "platform/paths.h"

namespace {

constexpr std::string_view kOwnFilesOnly[] = {"ext2", "ext3",  "ext4",  "xfs",   "btrfs", "f2fs",  "zfs",
                                              "jfs",  "tmpfs", "ntfs3", "msdos", "vfat",  "exfat", "iso9660"};
constexpr std::string_view kPlainSystems[] = {"vfat", "msdos", "exfat", "fuse.exfat", "fuseblk", "iso9660"};

struct TestVolume {
  std::string root;  // host path
  Volume volume;
};
std::mutex mutex;
std::vector<TestVolume>& testVolumes = *new std::vector<TestVolume>;
std::function<void()>& volumesChanged = *new std::function<void()>;
bool watching = false;

bool FindTestVolume(const std::string& host, Volume& volume) {
  std::lock_guard guard(mutex);
  const TestVolume* best = nullptr;
  for (const TestVolume& each : testVolumes) {
    if (IsBelow(host, each.root) && (!best || each.root.size() >= best->root.size())) best = &each;
  }
  if (best) volume = best->volume;
  return best != nullptr;
}

// The mount by its number; systems that do not tell it are asked by the real path.
const Mount& MountOf(const std::string& host, const MountTable& table) {
  struct statx status;
  if (statx(AT_FDCWD, host.c_str(), 0, STATX_MNT_ID, &status) == 0 && (status.stx_mask & STATX_MNT_ID)) {
    for (const Mount& mount : table.mounts) {
      if (mount.id == status.stx_mnt_id) return mount;
    }
  }
  return table.Holding(RealPath(host));
}

// poll() reports POLLPRI for the open mount table once for each change of it.
void WatchMounts() {
  const int fd = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
  if (fd < 0) return;
  for (pollfd wait{fd, POLLPRI, 0};;) {
    if (poll(&wait, 1, -1) <= 0) continue;
    RefreshDriveMap();
    std::function<void()> changed;
    {
      std::lock_guard guard(mutex);
      changed = volumesChanged;
    }
    if (changed) changed();
  }
}

// Asks the file system first: udev may be missing, or not have noticed a new label.
std::string LabelOf(const Mount& mount) {
  if (!mount.source.starts_with("/dev/")) return mount.label;
  const int fd = open(mount.folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (fd < 0) return mount.label;
  char label[FSLABEL_MAX + 1] = {};
  const bool told = ioctl(fd, FS_IOC_GETFSLABEL, label) == 0;
  close(fd);
  return told ? label : mount.label;
}

}  // namespace

bool Volume::ShowsOwnFilesOnly() const {
  return std::ranges::find(kOwnFilesOnly, system) != std::end(kOwnFilesOnly);
}

bool Volume::MayShowStaleFiles() const {
  return !ShowsOwnFilesOnly() && system != "fuseblk";  // ntfs-3g and the like drive a local disk
}

IoError VolumeOf(std::string_view path, Volume& volume) {
  std::string host = HostPath(path);
  if (host.empty()) return io::kNoPath;
  if (FindTestVolume(host, volume)) return 0;

  struct stat status;
  while (stat(host.c_str(), &status) != 0) {
    if ((errno != ENOENT && errno != ENOTDIR) || host == "/") return ErrorFromErrno(errno, host.c_str());
    host.resize(std::max<std::size_t>(host.rfind('/'), 1));
  }
  struct statvfs space;
  if (statvfs(host.c_str(), &space) != 0) return ErrorFromErrno(errno, host.c_str());
  const auto table = ReadMountTable();
  const Mount& mount = MountOf(host, *table);

  volume = {};
  volume.id = status.st_dev;
  volume.cluster = space.f_frsize ? space.f_frsize : space.f_bsize;
  volume.total = volume.cluster * space.f_blocks;
  volume.free = volume.cluster * space.f_bavail;
  volume.kind = mount.kind;
  volume.system = mount.system;
  volume.label = LabelOf(mount);
  volume.root = ProgramPath(mount.folder);
  volume.isVirtual = mount.isVirtual;
  volume.keepsTimesAndRights =
      std::find(std::begin(kPlainSystems), std::end(kPlainSystems), mount.system) == std::end(kPlainSystems);
  return 0;
}

IoError FlushVolume(std::string_view path) {
  const std::string host = HostPath(path);
  const int fd = open(host.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (fd < 0 && errno == EACCES) {
    sync();  // the user may write to this folder but not open it
    return 0;
  }
  if (fd < 0) return ErrorFromErrno(errno, host.c_str());
  const IoError error = syncfs(fd) == 0 ? 0 : ErrorFromErrno(errno);
  close(fd);
  return error;
}

void OnVolumesChanged(std::function<void()> changed) {
  std::lock_guard guard(mutex);
  volumesChanged = std::move(changed);
  if (!watching) std::thread(WatchMounts).detach();
  watching = true;
}

void SetVolumeForTests(std::string_view root, const Volume& volume) {
  std::lock_guard guard(mutex);
  testVolumes.push_back({HostPath(root), volume});
}

void ForgetVolumesForTests() {
  RefreshDriveMap();
  std::lock_guard guard(mutex);
  testVolumes.clear();
}
