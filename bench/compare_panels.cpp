// Comparing two big panels, and switching between tabs beside loading their folder.
#include "panels/compare_panels.h"

#include <cstdio>

#include "bench.h"
#include "panels/load.h"
#include "panels/tabs/folder_tabs.h"

int BenchComparePanels(const Arguments&) {
  constexpr int kFiles = 100000, kDiffers = 10;  // every tenth
  for (const Side side : kSides) {
    std::vector<FileData> files;
    for (int i = 0; i < kFiles; ++i)
      files.push_back({.Name = "File number " + std::to_string(i) + ".txt",
                       .Size = i + (i % kDiffers == 0 ? side : kRight),
                       .DateTime = PackDosTime({2020, 1, 1, 12, 0, 0}) + i % 30});
    tfilecollection list(Panel(side).Order());
    list.InsertAll(std::move(files));
    Panel(side).SetList(std::move(list));
  }
  Stopwatch watch;
  CompareDirsSelect();
  Show("select newer", watch.Lap());
  CompareDirsHideEqual();
  Show("hide equal", watch.Lap());
  return Panel(kLeft).SelectedCount() == kFiles / kDiffers &&
                 Panel(kRight).List().Count() == kFiles / kDiffers
             ? 0
             : 1;
}

int BenchTabs(const Arguments& arguments) {
  const Location folder{.path = PathOf(arguments[0])};
  LetTabsFollowPanels();
  if (!LoadPanelPath(kLeft, folder, {.quiet = true})) return 1;
  NewDirTab(kLeft, false);
  const auto switchTabs = [] { return SelectTab(kLeft, 1 - Tabs(kLeft).current); };
  const auto load = [&] {
    Panel(kLeft).listing = Listing::Changed;
    return LoadPanelPath(kLeft, folder);
  };
  return TimeBeside("switch tabs", Timed(switchTabs), "load the folder", Timed(load));
}
