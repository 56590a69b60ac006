#include "platform/files/replacing.h"

#include <linux/magic.h>
#include <sys/vfs.h>

#include <cstdlib>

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

std::string BehindLinks(std::string_view path) {
  std::string host;
  if (ToHost(path, host) != 0) return FullPath(path);
  for (int i = 0; i < 40; ++i) {
    std::string target = ReadLink(host);
    if (target.empty()) return i == 0 ? FullPath(path) : ProgramPath(host);
    if (target[0] != '/') target = ParentOf(host) + "/" + target;
    // The link's text may hold ".." behind further links, so realpath resolves it.
    char* folder = realpath(ParentOf(target).c_str(), nullptr);
    if (!folder) break;
    host = folder + target.substr(target.rfind('/'));
    free(folder);
  }
  return FullPath(path);
}

void TakeOverProperties(std::string_view oldPath, const Entry& old, NewFile& fresh) {
  const std::string reach = fresh.Path();
  (void)CopyAccess(oldPath, reach);
  (void)CopyUserAttributes(oldPath, reach);
  (void)SetAttributes(reach, old.attr);
}

IoError FlushForReplacing(NewFile& fresh) {
  return KeepsOrder(HostPath(fresh.Path())) ? 0 : fresh.Contents().Flush();
}
