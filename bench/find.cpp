// Searches the contents of all files below a folder for an exact text, as Find Files does, beside grep.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "bench.h"
#include "foundation/files/tree_walk.h"
#include "panels/model/match_file.h"
#include "platform/paths.h"

int BenchFind(const Arguments& arguments) {
  if (arguments.size() != 2) return std::fputs("Which folder and which text?\n", stderr), 2;
  const std::string folder = TypedPath(arguments[0]);
  if (Entry entry; Stat(folder, entry) != 0 || !entry.IsFolder())
    return std::fputs("No such folder\n", stderr), 1;
  SearchOptions options;
  options.text = arguments[1];
  options.caseSensitive = true;
  const TMatchFile matcher(options);
  setenv("ZARVANE_BENCH_TEXT", arguments[1].c_str(), 1);

  std::size_t files = 0, hits = 0;
  double ours = 1e9, grep = 1e9;
  for (int run = 0; run < (Alone() ? 1 : 5); ++run) {  // by turns, so that both find the tree equally warm
    files = hits = 0;
    Stopwatch watch;
    for (TreeWalk walk(folder, {.namesOnly = true}); const TreeStep* step = walk.Next();) {
      if (step->kind != TreeStep::File || step->entry.link) continue;
      ++files;
      if (matcher.SearchText(step->path) >= 0) ++hits;
    }
    ours = std::min(ours, watch.Lap());
    // Through a pipe: with nobody to read its output grep would stop at the first file.
    double ms = 0;
    if (!Alone() && !RunPeer(R"(grep -rlF -e "$ZARVANE_BENCH_TEXT" -- "$1" | wc -l)", {folder}, &ms))
      return 1;
    grep = std::min(grep, ms);
  }
  std::printf("files        %10zu\n", files);
  std::printf("with text    %10zu\n", hits);
  std::printf("find         %10.1f ms\n", ours);
  if (!Alone()) std::printf("grep -rlF    %10.1f ms\n", grep);
  return 0;
}
