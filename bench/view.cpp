// The viewer: how long it takes until a place of a file is on the screen, and how fast it searches.
#include <QPixmap>
#include <cstdio>

#include "bench.h"
#include "foundation/ui/application.h"
#include "platform/process/environment.h"
#include "viewer/search.h"
#include "viewer/ui/zivuri.h"

namespace {

bool CanOpen(const std::string& path) {
  if (!viewer::OpenFile(path).Failed()) return true;
  std::fputs("The file cannot be read.\n", stderr);
  return false;
}

}  // namespace

int BenchView(const Arguments& arguments) {
  const std::string path = PathOf(arguments[0]);
  if (!CanOpen(path)) return 1;
  qputenv("QT_QPA_PLATFORM", "offscreen");
  int count = 1;
  char name[] = "zarvane-bench", *words[] = {name, nullptr};
  Application application(count, words);
  viewer::TZivuri pane(false);
  pane.resize(900, 800);
  pane.show();
  QPixmap screen(pane.size());  // kept, as a window keeps its backing store
  const auto time = [&](const char* what, const std::function<void()>& act) {
    Stopwatch watch;
    act();
    pane.render(&screen);
    Show(what, watch.Lap());
  };
  time("first use of the font", [&] { pane.ShowSign("The quick brown fox"); });
  time("opening", [&] { pane.LoadFile({path}); });
  time("End", [&] { pane.Run(viewer::Action::Bottom); });
  const bool reachedEnd = pane.Percent() == 100;
  time("jump to the middle", [&] { pane.CurrentView().GoToPercent(50); });
  time("page up", [&] { pane.Run(viewer::Action::PageUp); });
  time("hex", [&] { pane.Run(viewer::Action::Hex); });
  std::printf("most memory: %zu MB\n", PeakMemory() >> 20);
  return reachedEnd ? 0 : 1;
}

int BenchSearch(const Arguments& arguments) {
  const std::string path = PathOf(arguments[0]);
  if (!CanOpen(path)) return 1;
  for (const bool exact : {true, false}) {
    Progress progress;
    Stopwatch watch;
    const viewer::SearchResult result =
        viewer::Search({path}, {}, {.text = arguments[1], .caseSensitive = exact}, 0, progress);
    Show(exact ? "searching" : "searching, ignoring case", watch.Lap());
    if (result.end == viewer::SearchResult::ReadError) return 1;
    if (result.end == viewer::SearchResult::Found)
      std::printf("found at %lld\n", static_cast<long long>(result.match.begin));
    else
      std::puts("not found");
    if (Alone()) return 0;
  }
  // Its output is taken: with nobody to read it grep would stop at the first match.
  double ms = 0;
  SetEnv("SOUGHT", arguments[1]);
  if (RunPeer("count=$(grep -cF -e \"$SOUGHT\" \"$1\"); [ $? -lt 2 ]", {path}, &ms)) Show("grep -cF", ms);
  return 0;
}
