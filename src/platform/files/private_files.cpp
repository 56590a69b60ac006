#include "platform/files/private_files.h"

#include <sched.h>
#include <sys/stat.h>

// All threads share one umask until one of them asks for its own.
PrivateFiles::PrivateFiles() {
  if (unshare(CLONE_FS) == 0) umask_ = static_cast<int>(umask(077));
}

PrivateFiles::~PrivateFiles() {
  if (umask_ >= 0) umask(static_cast<mode_t>(umask_));
}
