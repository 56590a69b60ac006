// Compares two trees and copies from left to right, as the synchronise window does, beside rsync.
#include <cstdio>

#include "bench.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/files/work_folder.h"
#include "platform/files/folders.h"
#include "tools/sync/sync_run.h"

int BenchSync(const Arguments& arguments) {
  tools::SyncRequest request{.subfolders = true};
  const std::string left = request.paths[kLeft] = PathOf(arguments[0]);
  const std::string right = request.paths[kRight] = PathOf(arguments[1]);
  if (!CanList(left)) return 1;
  (void)ForceCreateDir(right);
  SilentHost host;
  Operation operation(host, std::make_shared<Progress>());
  Stopwatch watch;
  auto comparison = tools::CompareDirectories(request, *operation.progress, host);
  if (!comparison) return 1;
  const double comparing = watch.Lap();
  const std::vector<int> rows =
      tools::VisibleRows(comparison->rows, tools::kToRight | tools::kPairs | tools::kSingles);
  const bool done = tools::Synchronize(*comparison, rows, {.confirm = false}, operation);
  operation.Finish();
  const double copying = watch.Lap();
  if (!done) return 1;
  Show("compare", comparing);
  Show("copy", copying);
  Show("sync", comparing + copying);
  if (!HasPeer("rsync")) return 0;

  // The trees are equal by now. Where there was something to copy, the peer gets an empty folder too.
  const std::string target = rows.empty() ? right : right + "-by-rsync";
  if (!rows.empty() && MakeDir(target)) return std::fputs("The peer's folder cannot be made\n", stderr), 1;
  double ms = 0;
  const bool ran = RunPeer(R"(rsync -a -- "$1"/ "$2")", {left, target}, &ms);
  if (!rows.empty()) WipeFolder(target);
  if (ran) Show(rows.empty() ? "rsync -a" : "rsync -a, into an empty folder", ms);
  return ran ? 0 : 1;
}
