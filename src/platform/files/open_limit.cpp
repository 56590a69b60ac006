#include "platform/files/open_limit.h"

#include <sys/resource.h>

#include <algorithm>

int FoldersToHold(int usual) {
  constexpr rlim_t kUsualLimit = 1024;
  // Asked once for an operation's thread, not for each of its files.
  thread_local const rlim_t limit = [] {
    rlimit files;
    return getrlimit(RLIMIT_NOFILE, &files) == 0 ? files.rlim_cur : kUsualLimit;
  }();
  return std::max(2, static_cast<int>(usual * std::min(limit, kUsualLimit) / kUsualLimit));
}
