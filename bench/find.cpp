// The searches of Find Files: for an exact text beside ripgrep, for equal contents beside jdupes.
#include <cstdio>

#include "bench.h"
#include "platform/process/environment.h"
#include "tools/find/search.h"

namespace {

int Measure(const std::string& what, tools::SearchOrder order, const std::string& folder,
            const std::string& peer, const std::string& arguments) {
  order.options.searchIn = PathOf(folder);
  if (!CanList(order.options.searchIn)) return 1;
  std::size_t hits = 0;
  const auto search = [&] {
    Progress progress;
    const tools::SearchResult result = tools::RunSearch(order, progress);
    hits = result.hits.size();
    return result.startFound;
  };
  // Through a pipe: with nobody to read its output a peer may stop at the first file.
  const std::string line = peer + " " + arguments + R"( -- "$1" | wc -l)";
  const int code = TimeBeside(what, Timed(search), peer,
                              HasPeer(peer) ? TimedPeer(line, {order.options.searchIn}) : Trial());
  if (code == 0) std::printf("files found  %10zu\n", hits);
  return code;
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
