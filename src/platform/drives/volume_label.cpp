#include "platform/drives/volume_label.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>

#include "platform/paths.h"

int LongestLabel(const Volume& volume) {
  constexpr std::pair<std::string_view, int> kLimits[] = {{"ext", 16},   {"xfs", 12},   {"vfat", 11},
                                                          {"msdos", 11}, {"exfat", 11}, {"ntfs", 32}};
  for (const auto& [system, limit] : kLimits)
    if (volume.system.starts_with(system)) return limit;
  return FSLABEL_MAX - 1;
}

IoError SetVolumeLabel(const Volume& volume, std::string_view label) {
  if (std::ssize(label) > LongestLabel(volume)) return io::kBadName;
  char text[FSLABEL_MAX] = {};
  label.copy(text, sizeof text - 1);
  const int fd = open(HostPath(volume.root).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (fd < 0) return ErrorFromErrno(errno);
  const IoError error = ioctl(fd, FS_IOC_SETFSLABEL, text) == 0 ? 0 : ErrorFromErrno(errno);
  close(fd);
  return error;
}
