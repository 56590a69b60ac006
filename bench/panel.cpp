// What a panel does with a big folder, beside what the system's own tools need for it.
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <functional>

#include "bench.h"
#include "panels/load.h"
#include "panels/quick_search.h"
#include "platform/paths.h"

namespace {

double Best(const std::function<void()>& before, const std::function<void()>& run) {
  double best = 1e9;
  for (int i = 0; i < (Alone() ? 1 : 5); i++) {
    before();
    Stopwatch watch;
    run();
    best = std::min(best, watch.Lap());
  }
  return best;
}

// What no reader can do without.
void ReadAndLook(const char* folder) {
  DIR* listing = opendir(folder);
  if (!listing) return;
  struct stat status;
  while (dirent* entry = readdir(listing))
    fstatat(dirfd(listing), entry->d_name, &status, AT_SYMLINK_NOFOLLOW);
  closedir(listing);
}

double SlowestKey(PanelState& panel, const std::string& name) {
  QuickSearch search(panel);
  double slowest = 0;
  for (std::size_t at = 0; at < name.size(); at++) {
    panel.rows.SetCursor(0);
    Stopwatch watch;
    search.Type(name.substr(at, 1), search.Text().size());
    slowest = std::max(slowest, watch.Lap());
  }
  return slowest;
}

}  // namespace

int BenchPanel(const Arguments& arguments) {
  std::string path = PathOf(arguments[0]), host = HostPath(path);
  PanelState& panel = Panel(kLeft);
  auto nothing = [] {};
  if (!Alone()) {
    Show("ls -l", Best(nothing, [&] { RunPeer(R"(ls -l -- "$1")", {path}); }));
    Show("read and look at each entry", Best(nothing, [&] { ReadAndLook(host.c_str()); }));
  }

  bool loaded = false;
  Show("load", Best([&] { panel.SetList(tfilecollection()), panel.listing = Listing::Changed; },
                    [&] { loaded = LoadPanelPath(kLeft, {.path = path}, {.quiet = true}); }));
  if (!loaded || panel.List().Count() == 0) return std::fputs("Nothing was listed\n", stderr), 1;
  Show("read again, unchanged", Best(nothing, [] { RereadPanel(kLeft); }));

  std::vector<FileData> entries;
  tfilecollection fresh;
  Show("sort by name, new entries", Best(
                                        [&] {
                                          entries.assign(panel.List().Count(), {});
                                          for (const FileItemPtr& item : panel.List())
                                            entries[item->Place] = *item;
                                          fresh = tfilecollection({.type = kSortName, .dirsByName = true});
                                        },
                                        [&] { fresh.InsertAll(std::move(entries)); }));
  const char* orders[] = {"sort by name", "sort by extension", "sort by size", "sort by date",
                          "sort as listed"};
  for (int type = kSortName; type <= kSortUnsorted; type++) {
    panel.sortType = static_cast<SortType>(type);
    Show(orders[type], Best(nothing, [&] { panel.Resort(); }));
  }
  panel.sortType = kSortName;
  panel.Resort();

  std::vector<std::string> half;
  for (int i = 0; i < panel.List().Count(); i += 2) half.push_back(panel.List()[i].Name);
  Show("select half of the entries by name", Best(nothing, [&] { panel.SelectNames(half); }));
  std::string name = panel.List()[panel.List().Count() - 1].Name;
  Show("type a name, slowest key", SlowestKey(panel, name));
  std::printf("%d entries, %.0f MB at most\n", panel.List().Count(), PeakMemory() / 1e6);
  return 0;
}
