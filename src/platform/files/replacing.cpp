#include "platform/files/replacing.h"

#include <linux/magic.h>
#include <sys/vfs.h>

#include "platform/files/changing.h"
#include "platform/host_path.h"

namespace {

// Whether the file system itself writes a file's data before the rename that replaces the old file (ext4 with
// auto_da_alloc, btrfs). There fsync is left out: it would also wait for what other programs are writing, for
// seconds, while a window waits.
bool KeepsOrder(const std::string& host) {
  struct statfs volume;
  return statfs(host.c_str(), &volume) == 0 &&
         (volume.f_type == EXT4_SUPER_MAGIC || volume.f_type == BTRFS_SUPER_MAGIC);
}

}  // namespace

void TakeOverProperties(std::string_view oldPath, const Entry& old, NewFile& fresh) {
  const std::string reach = fresh.Path();
  (void)CopyAccess(oldPath, reach);
  (void)CopyUserAttributes(oldPath, reach);
  (void)SetAttributes(reach, old.attr);
}

IoError FlushForReplacing(NewFile& fresh) {
  return KeepsOrder(HostPath(fresh.Path())) ? 0 : fresh.Contents().Flush();
}
