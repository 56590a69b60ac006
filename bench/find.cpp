// The searches of Find Files: for an exact text beside ripgrep, for equal contents beside jdupes.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "bench.h"
#include "platform/process/environment.h"
#include "tools/find/search.h"

namespace {

int Measure(const std::string& what, tools::SearchOrder order, const std::string& folder,
            const std::string& peer, const std::string& arguments) {
  order.options.searchIn = PathOf(folder);
  if (!CanList(order.options.searchIn)) return 1;
  const bool beside = !Alone() && std::system(("command -v " + peer + " >/dev/null").c_str()) == 0;
  std::size_t hits = 0;
  double ours = 1e9, theirs = 1e9;
  for (int run = 0; run < (Alone() ? 1 : 5); ++run) {  // by turns, so that both find the tree equally warm
    Progress progress;
    Stopwatch watch;
    const tools::SearchResult result = tools::RunSearch(order, progress);
    ours = std::min(ours, watch.Lap());
    if (!result.startFound) return std::fputs("No such folder\n", stderr), 1;
    hits = result.hits.size();
    // Through a pipe: with nobody to read its output a peer may stop at the first file.
    double ms = 0;
    if (beside && !RunPeer(peer + " " + arguments + R"( -- "$1" | wc -l)", {order.options.searchIn}, &ms))
      return 1;
    theirs = std::min(theirs, ms);
  }
  std::printf("files found  %10zu\n", hits);
  Show(what, ours);
  if (beside) Show(peer, theirs);
  if (!beside && !Alone()) std::printf("%s is not installed\n", peer.c_str());
  return 0;
}

}  // namespace

int BenchFind(const Arguments& arguments) {
  tools::SearchOrder order;
  order.options.text = arguments[1];
  order.options.caseSensitive = true;
  SetEnv("SOUGHT", arguments[1]);
  return Measure("find", order, arguments[0], "rg", R"(-uuu -lF -e "$SOUGHT")");
}

int BenchDuplicates(const Arguments& arguments) {
  tools::SearchOrder order;
  order.options.duplicates = {.on = true, .sameName = false, .sameContents = true};
  return Measure("duplicates", order, arguments[0], "jdupes", "-r -q");
}
