#include "viewer/search_state.h"

#include <atomic>

namespace viewer {
namespace {
std::atomic<int> running = 0;
}

SearchRequest& LastSearch() {
  static SearchRequest last;
  return last;
}

RunningSearch::RunningSearch() {
  ++running;
}

RunningSearch::~RunningSearch() {
  --running;
}

int ZivuriSearchesRunning() {
  return running;
}

}  // namespace viewer
