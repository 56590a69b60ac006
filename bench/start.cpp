#include <unistd.h>

#include <QWindow>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>

#include "app/program.h"
#include "bench.h"
#include "foundation/ui/dialog.h"
#include "panels/model/panel_state.h"
#include "platform/process/termination.h"

namespace {

constexpr char kBegun[] = "ZARVANE_BENCH_BEGUN";  // tells a child when its parent began it

long long NowNs() {
  return std::chrono::steady_clock::now().time_since_epoch().count();
}

void WaitUntil(const std::function<bool()>& reached) {
  while (!reached()) std::this_thread::sleep_for(std::chrono::microseconds(200));
}

// Beside the program in one of its starts: prints the milliseconds since the parent began it.
void WatchStart(long long begun) {
  const auto tell = [&] { std::printf("%.1f ", static_cast<double>(NowNs() - begun) / 1e6); };
  WaitUntil([] { return MainWindow() != nullptr; });
  WaitUntil([] {
    return InWindow([] { return MainWindow()->windowHandle() && MainWindow()->windowHandle()->isExposed(); });
  });
  tell();
  WaitUntil([] {
    return InWindow([] { return Panel(kRight).List().Count() > 0 && Panel(kLeft).List().Count() > 0; });
  });
  tell();
  std::fflush(stdout);
  EndProcess(0);
}

int RunOnce(long long begun) {
  std::thread(WatchStart, begun).detach();
  char name[] = "zarvane", other[] = "/n";
  char* words[] = {name, other, nullptr};
  return ZarvaneMain(2, words);
}

}  // namespace

int BenchStart(const Arguments&) {
  if (const char* begun = std::getenv(kBegun)) return RunOnce(std::atoll(begun));
  const int starts = Alone() ? 1 : 10;
  std::vector<double> windows, panels;
  for (int i = Alone() ? 1 : 0; i <= starts; ++i) {
    setenv(kBegun, std::to_string(NowNs()).c_str(), 1);
    // A shell would only cost time of its own; "exec" leaves nothing of it.
    FILE* start = popen(("exec /proc/" + std::to_string(getpid()) + "/exe start").c_str(), "r");
    double window = 0, panel = 0;
    const bool read = start && std::fscanf(start, "%lf %lf", &window, &panel) == 2;
    if (start) pclose(start);
    if (!read) return 1;
    if (i == 0) continue;  // not warm yet
    windows.push_back(window);
    panels.push_back(panel);
  }
  std::sort(windows.begin(), windows.end());
  std::sort(panels.begin(), panels.end());
  std::printf("window %.0f ms (worst %.0f), both panels %.0f ms (worst %.0f)\n", windows[starts / 2],
              windows.back(), panels[starts / 2], panels.back());
  return 0;
}
