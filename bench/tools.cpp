// Checksums, comparing and the preview of multi-rename.

#include <QApplication>
#include <QComboBox>
#include <cstdio>

#include "bench.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "tools/checksum/create_checksums.h"
#include "tools/compare/compare_request.h"
#include "tools/rename/ui/rename_window.h"

int BenchChecksum(const Arguments& arguments) {
  const std::string folder = AddBackslash(PathOf(arguments[0])), target = PathOf(arguments[1]);
  if (!CanList(folder)) return 1;
  const auto work = [&] {
    tools::ChecksumRequest request{.folder = folder,
                                   .target = target,
                                   .kind = HasExt(target, "sfv") ? tools::SumKind::Crc : tools::SumKind::Md5};
    for (TreeWalk walk(folder, {.namesOnly = true}); const TreeStep* step = walk.Next();) {
      if (step->kind == TreeStep::Failed) return false;
      if (step->kind == TreeStep::File && !step->entry.link)
        request.files.push_back({step->path.substr(folder.size())});
    }
    SilentHost host;
    Operation operation(host, std::make_shared<Progress>());
    operation.flags = overwrite::kAll;
    return !tools::CreateChecksums(request, operation).empty();
  };
  return TimeBeside("checksum", Timed(work), "md5sum",
                    TimedPeer(R"(find "$1" -type f -exec md5sum {} + >/dev/null)", {folder}));
}

int BenchCompare(const Arguments& arguments) {
  tools::CompareRequest request;
  request.paths[kLeft] = PathOf(arguments[0]);
  request.paths[kRight] = PathOf(arguments[1]);
  int differences = 0;
  const auto work = [&] {
    const tools::CompareResult result = tools::CompareFiles(request, {});
    if (tools::Scan scan; result.comparison) differences = result.comparison->CountDifferences(scan);
    return result.comparison || result.outcome == tools::CompareResult::Identical;
  };
  // Through a pipe: with nobody to read its output diff would stop at the first difference.
  const int code = TimeBeside(
      "compare", Timed(work), "diff",
      TimedPeer(R"(diff "$1" "$2" | wc -l >/dev/null)", {request.paths[kLeft], request.paths[kRight]}));
  if (code == 0) std::printf("%d differences\n", differences);
  return code;
}

int BenchRename(const Arguments&) {
  constexpr int kFiles = 100'000;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  int count = 1;
  char name[] = "zarvane-bench", *words[] = {name, nullptr};
  QApplication application(count, words);
  std::vector<tools::RenameRow> rows;
  for (int i = 0; i < kFiles; ++i)
    rows.push_back(
        {{.Name = "c:\\photos\\picture " + std::to_string(i) + ".jpg", .DateTime = CurrentDosTime()}});
  Stopwatch watch;
  tools::RenameWindow window({.path = "c:\\photos"}, std::move(rows), {});
  window.show();
  QApplication::processEvents();
  Show("open", watch.Lap());
  const QString mask = "[F][N1-7] [YMD] [C:6]";
  double slowest = 0;
  for (int typed = 1; typed <= mask.size(); ++typed) {
    window.findChild<QComboBox*>("RenameBox")->setEditText(mask.left(typed));
    QApplication::processEvents();
    slowest = std::max(slowest, watch.Lap());
  }
  Show("slowest key", slowest);
  return 0;
}
