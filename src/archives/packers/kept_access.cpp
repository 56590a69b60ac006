#include "archives/packers/kept_access.h"

#include "platform/files/changing.h"
#include "platform/files/open_folder.h"

namespace archives {

KeptAccess::KeptAccess(std::string archive) : archive_(std::move(archive)) {
  if (old_.Open(archive_, Access::Read) == 0) private_.emplace();
}

KeptAccess::~KeptAccess() {
  const HeldPath archive(archive_);
  if (!old_.IsOpen() || !archive.Folder()) return;
  archive.Folder()->WithEntry(archive.Name(), [&](std::string_view fresh) {
    const std::string old = old_.Reach(archive_);
    (void)CopyUserAttributes(old, fresh);
    (void)CopyAccess(old, fresh);
  });
}

}  // namespace archives
