#include "platform/files/links.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/drives/volumes.h"
#include "platform/files/host_entry.h"
#include "platform/host_path.h"
#include "platform/paths.h"

IoError MakeLink(std::string_view text, std::string_view path, FileTime modified) {
  std::string host;
  if (IoError error = ToHost(path, host)) return error;
  if (text.empty() || text.find('\0') != text.npos) return io::kBadName;
  if (symlink(std::string(text).c_str(), host.c_str()) != 0) {
    if (errno == EPERM || errno == EOPNOTSUPP) return io::kNotSupported;
    return errno == EEXIST ? io::kFileExists : ErrorFromErrno(errno, host.c_str());
  }
  if (modified != 0 && CanChangeLinkItself(path))
    SetTimes(AT_FDCWD, host.c_str(), AT_SYMLINK_NOFOLLOW, modified);
  return 0;
}

bool CanChangeLinkItself(std::string_view link) {
  const std::string folder = ParentOf(HostPath(link));
  struct statfs mount;
  if (statfs(folder.c_str(), &mount) != 0 || mount.f_type != FUSE_SUPER_MAGIC) return true;
  Volume volume;
  return VolumeOf(ProgramPath(folder), volume) != 0 || volume.system != "fuse.sshfs";
}
