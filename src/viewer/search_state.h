// The last search for text, shared by all viewers and by the tools that search in contents. Belongs to the
// window's thread.
#pragma once

#include <string>

namespace viewer {

struct SearchRequest {
  std::string text = {};  // as typed
  bool caseSensitive = false, wholeWords = false, hex = false, regex = false, backwards = false;
};

// What "find next" looks for in a viewer. The direction is each viewer's own.
SearchRequest& LastSearch();

// The program refuses to end while one of these lives.
class RunningSearch {
 public:
  RunningSearch();
  ~RunningSearch();
  RunningSearch(const RunningSearch&) = delete;
};
int ZivuriSearchesRunning();

}  // namespace viewer
