#include "platform/files/open_limit.h"

#include <sys/resource.h>

#include <algorithm>

int FoldersToHold(int usual) {
  constexpr rlim_t kUsualLimit = 1024;
  // Read once for each thread, since it is asked for every file.
  thread_local const rlim_t limit = [] {
    rlimit files;
    return getrlimit(RLIMIT_NOFILE, &files) == 0 ? files.rlim_cur : kUsualLimit;
  }();
  return std::max(2, static_cast<int>(usual * std::min(limit, kUsualLimit) / kUsualLimit));
}
