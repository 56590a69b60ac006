// How many threads work beside a tool's worker, unless a test says otherwise.
#pragma once

#include <algorithm>
#include <thread>

namespace tools {

inline int OneHelperForEachCore() {
  return static_cast<int>(std::max(1u, std::thread::hardware_concurrency()));
}

}  // namespace tools
