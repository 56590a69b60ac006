#include "panels/folder_sizes.h"

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/work/messages.h"
#include "foundation/work/worker_thread.h"
#include "panels/model/panel_state.h"
#include "panels/place_provider.h"

namespace {

struct FolderToCount {
  Side side = kRight;
  std::uint32_t listNumber = 0;
  int row = 0;  // where it stood
  Location place;
  std::string name;
  std::stop_token stop;
  bool sortAfter = false;  // it is the last of many: the list is sorted once more, for the sort by size
  std::optional<std::int64_t> size = {};  // none: not counted yet, or it cannot be read
};

// What is being counted for a panel.
struct Counting {
  std::uint32_t listNumber = 0;
  std::stop_source stop;
} counting[2];

// Counts one folder after the other and ends when none is left.
class FolderCounter {
 public:
  void Add(FolderToCount folder) {
    std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(folder));
    if (std::exchange(running_, true)) return;
    std::make_shared<Worker>(*this)->Resume();
  }
  std::vector<FolderToCount> TakeCounted() {
    std::lock_guard lock(mutex_);
    return std::exchange(counted_, {});
  }

 private:
  class Worker : public TMiniThread {
   public:
    explicit Worker(FolderCounter& counter) : counter_(counter) {}

   private:
    void Execute() override {
      while (counter_.CountNext(Terminated())) PostToMainWindow({UM_FOLDERSIZE});
    }
    FolderCounter& counter_;
  };

  bool CountNext(std::stop_token stop) {
    FolderToCount folder;
    {
      std::lock_guard lock(mutex_);
      running_ = !waiting_.empty();
      if (!running_) return false;
      folder = std::move(waiting_.front());
      waiting_.pop_front();
    }
    if (folder.stop.stop_requested()) return true;
    std::stop_source either;
    const std::stop_callback atEnd(stop, [&] { either.request_stop(); });
    const std::stop_callback byUser(folder.stop, [&] { either.request_stop(); });
    const PlaceKind kind = IsAbsolutePath(folder.name) ? PlaceKind::Folder : folder.place.Kind();
    const auto sum = ProviderOf(kind)->SumOfFolder(folder.place, folder.name, 0, either.get_token());
    if (either.stop_requested()) return true;
    if (sum) folder.size = sum->size;
    std::lock_guard lock(mutex_);
    counted_.push_back(std::move(folder));
    return true;
  }

  std::mutex mutex_;
  std::deque<FolderToCount> waiting_;
  std::vector<FolderToCount> counted_;
  bool running_ = false;
};

FolderCounter& Counter() {
  static FolderCounter& counter = *new FolderCounter;  // a worker may outlive the end of main
  return counter;
}

void CountFolder(Side side, int row, bool sortAfter = false) {
  const PanelState& panel = Panel(side);
  const tfileitem& item = panel.List()[row];
  if (!item.IsDir() || item.IsParent() || panel.view == PanelView::Tree) return;
  StopCountingFormerList(side);
  Counter().Add({.side = side,
                 .listNumber = panel.listNumber,
                 .row = row,
                 .place = panel.location,
                 .name = item.Name,
                 .stop = counting[side].stop.get_token(),
                 .sortAfter = sortAfter});
}

}  // namespace

void CountFolderUnderCursor(Side side) {
  const PanelState& panel = Panel(side);
  const int row = panel.rows.Cursor();
  if (panel.IsValidPanelItem(row) && !panel.Has(row) && CurrentSettings()->countOnSpace)
    CountFolder(side, row);
}

void CountAllFolders(Side side) {
  const tfilecollection& list = Panel(side).List();
  int last = list.Count() - 1;
  while (last >= 0 && !list[last].IsDir()) --last;
  for (int row = 0; row <= last; row++) CountFolder(side, row, row == last);
}

void StopCounting(Side side) {
  counting[side].stop.request_stop();
  counting[side] = {Panel(side).listNumber, {}};
}

void StopCountingFormerList(Side side) {
  if (counting[side].listNumber != Panel(side).listNumber) StopCounting(side);
}

void ShowFolderSizes() {
  for (const FolderToCount& folder : Counter().TakeCounted()) {
    PanelState& panel = Panel(folder.side);
    if (panel.listNumber != folder.listNumber) continue;
    const bool same = panel.IsValidPanelItem(folder.row) && panel.List()[folder.row].Name == folder.name;
    if (folder.size)
      panel.SetItemSize(same ? folder.row : panel.List().FindItemExact(folder.name), *folder.size);
    if (folder.sortAfter) panel.Resort();
  }
}
