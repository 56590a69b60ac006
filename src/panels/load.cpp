#include "panels/load.h"

#include <utility>

#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/drawing/color_filters.h"
#include "panels/drawing/icon_queue.h"
#include "panels/drawing/panel_colors.h"
#include "panels/model/shell_place.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"
#include "panels/tree/tree_cache.h"
#include "panels/tree/tree_panel.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

struct Waiting {
  PanelWaiting how = {.run = {}, .host = std::make_shared<UnattendedHost>()};
  bool now = false;
};

Waiting& CurrentWaiting() {
  static Waiting waiting;
  return waiting;
}

// In the trash several entries may have one name; their own paths tell them apart.
bool SameFileBehind(const tfileitem& a, const tfileitem& b) {
  return !(a.Flags & flag::kHasPath) || IdListOf(a) == IdListOf(b);
}

// All that a listing says, but for the sizes of folders, which are counted later. The names of the members
// stand here so that a new one does not compile until it is compared: else its change would never be shown.
bool LooksSame(const tfileitem& a, const tfileitem& b) {
  const auto& [name, size, seq, time, flags, source, mode, attributes] = static_cast<const FileData&>(a);
  return name == b.Name && time == b.DateTime && attributes == b.Attr && flags == b.Flags &&
         mode == b.UnixMode && (size == b.Size || a.IsDir()) && seq == b.Seq && source == b.Source &&
         SameFileBehind(a, b);
}

// Compared in the order of reading: the list needs no sorting when nothing has changed, and memory is read
// from one end to the other.
bool SameEntries(const tfilecollection& shown, const std::vector<FileItemPtr>& read) {
  if (static_cast<std::size_t>(shown.Count()) != read.size()) return false;
  std::vector<const tfileitem*> places(read.size());
  for (const FileItemPtr& item : shown)
    if (item->Place < places.size()) places[item->Place] = item.get();
  for (std::size_t i = 0; i < read.size(); i++)
    if (!places[i] || !LooksSame(*places[i], *read[i])) return false;
  return true;
}

// Entries that are still there stay selected. Unchanged ones also keep colour, icon, comment and counted
// size.
void TakeOver(const tfilecollection& shown, std::vector<FileItemPtr>& read) {
  NameIndex index(shown);
  int row = -1;
  for (FileItemPtr& item : read) {
    row = index.FindExact(item->Name, row);
    for (const int first = row; row >= 0 && !SameFileBehind(shown[row], *item);)
      if ((row = index.FindExact(item->Name, row)) == first) row = -1;
    if (row < 0) continue;
    tfileitem& old = shown[row];
    item->Marks = old.Marks & mark::kSelected;
    if (!LooksSame(old, *item)) continue;
    item->Color = old.Color;
    item->IconIndex = old.IconIndex;
    if (!item->Comment) item->Comment = std::move(old.Comment);
    if (item->IsDir()) item->Size = old.Size;
    item->Marks |= old.Marks & mark::kCounted;
  }
}

void TakeComments(PanelState& panel, std::vector<FileItemPtr>& read) {
  if (read.empty() || !read.front()->Comment) return;
  for (const FileItemPtr& item : panel.List()) item->Comment = std::move(read[item->Place]->Comment);
  panel.rows.AllChanged();
}

// What the entry with this path is called in the panel's list.
std::string_view NameInList(const PanelState& panel, std::string_view path) {
  const std::string folder = panel.GetPanelPath();
  if (panel.branchView && path.starts_with(folder)) return path.substr(folder.size());
  return panel.location.IsArchive() ? path : NameOf(path);
}

tfilecollection Sorted(std::vector<FileItemPtr> items, const ListOrder& order) {
  constexpr std::size_t kWorthWaiting = 50000;
  tfilecollection list(order);
  if (items.size() < kWorthWaiting)
    list.InsertAll(std::move(items));
  else
    RunForPanel([&](Progress&, OperationHost&) { list.InsertAll(std::move(items)); }, false);
  return list;
}

}  // namespace

void SetPanelWaiting(PanelWaiting waiting) {
  CurrentWaiting().how = std::move(waiting);
}

OperationHost& PanelHost() {
  return *CurrentWaiting().how.host;
}

bool RunForPanel(std::function<void(Progress&, OperationHost&)> job, bool mayLeave) {
  Waiting& waiting = CurrentWaiting();
  auto run = [job = std::move(job), host = waiting.how.host](Progress& progress) { job(progress, *host); };
  const IconPause noIcons;  // meanwhile: they would read from the same disk
  const struct Now {        // ends also when the job throws: else no panel would ever load again
    explicit Now(bool& now) : now(now), before(std::exchange(now, true)) {}
    ~Now() { now = before; }
    bool& now;
    const bool before;
  } now(waiting.now);
  if (waiting.how.run) return waiting.how.run(run, mayLeave);
  Progress progress;
  run(progress);
  return true;
}

namespace {

bool Load(Side side, const Location& place, const LoadOptions& options) {
  PlaceKind kind = place.Kind();
  if (CurrentWaiting().now || kind == PlaceKind::None) return true;
  PanelState& panel = Panel(side);
  bool tree = panel.view == PanelView::Tree;
  if (tree && kind == PlaceKind::Shell && place.path != "\\\\") {
    panel.SetList(tfilecollection(panel.Order()));
    panel.listing = Listing::Changed;
    panel.SetPath({});
    return true;
  }
  if (tree && kind == PlaceKind::Connection) panel.view = PanelView::Full;
  if (ProviderOf(kind)->Load(side, place, options)) return true;
  if (kind == PlaceKind::Folder || options.quiet) return false;
  const Location nearest{.path = kind == PlaceKind::Archive ? place.Dir() : panel.GetLocalDir()};
  return ProviderOf(PlaceKind::Folder)->Load(side, nearest, options);
}

}  // namespace

bool LoadPanelPath(Side side, const Location& place, const LoadOptions& options) {
  const PanelState& panel = Panel(side);
  const std::string before = panel.GetPanelDir();
  const bool loaded = Load(side, place, options);
  if (panel.view != PanelView::Tree && panel.GetPanelDir() != before)
    ShowPathInTreePanel(panel.GetPanelDir(), Other(side));
  return loaded;
}

void InstallListing(Side side, PanelListing listing, const LoadOptions& options) {
  PanelState& panel = Panel(side);
  // What is selected in a folder is not what the user means in another one that has taken its place.
  bool samePlace = panel.listKind == PanelListKind::Location && panel.branchView == listing.branchView &&
                   panel.location == listing.place && panel.folderAsRead.inode == listing.folder.inode;
  bool sameList = samePlace && panel.listing == Listing::AsRead && !listing.error &&
                  SameEntries(panel.List(), listing.items);
  panel.listKind = PanelListKind::Location;
  panel.infoText.clear();
  if (sameList) {
    TakeComments(panel, listing.items);
  } else {
    PanelPosition position = panel.SavePanelPosition();
    if (samePlace && options.keepPosition) TakeOver(panel.List(), listing.items);
    panel.branchView = listing.branchView;
    panel.SetList(Sorted(std::move(listing.items), panel.Order()));
    panel.listing = listing.error ? Listing::Changed : Listing::AsRead;
    panel.RestorePanelPosition(options.keepPosition ? position : PanelPosition());
  }
  if (RefreshColorFilterDates()) ForgetColors(panel);
  panel.SetPath(std::move(listing.place), options.record);
  panel.folderAsRead = std::move(listing.folder);
  panel.lastCursor = panel.rows.Cursor();

  std::string name = TakeCursorName(panel, options);
  if (name.ends_with('.') && name != "..") name.pop_back();
  if (!name.empty()) panel.SetCursorToName(NameInList(panel, name));
}

std::string TakeCursorName(PanelState& panel, const LoadOptions& options) {
  const std::string awaited = std::exchange(panel.cursorNameAfterReread, {});
  return options.cursorName.empty() ? awaited : options.cursorName;
}

void RereadPanel(Side side, std::string cursorName) {
  PanelState& panel = Panel(side);
  if (panel.listKind != PanelListKind::Location) return;  // only the user leaves a generated list
  Location place = panel.location;
  if (place.Kind() == PlaceKind::None) place.path = CurrentDir();
  LoadPanelPath(side, place,
                {.branchView = panel.branchView, .keepPosition = true, .cursorName = std::move(cursorName)});
}

void RereadCurrentPanel() {
  PanelState& panel = Panel(ActivePanel());
  if (panel.listKind != PanelListKind::Location) return RereadResults(panel);
  if (panel.view == PanelView::Tree)
    RunForPanel([folder = panel.GetPanelDir()](Progress&, OperationHost&) { DeleteTreeCache(folder); });
  if (panel.view == PanelView::Tree || panel.location.Kind() != PlaceKind::Folder)
    panel.listing = Listing::Stale;
  RereadPanel(ActivePanel());
}

namespace {

void OpenHistoryPlace(Side side, std::optional<Location> place) {
  if (!place) return;
  PanelState& panel = Panel(side);
  if (panel.listKind != PanelListKind::Location) panel.view = panel.savedView;
  // As on the way up, the cursor goes to the folder that was left.
  const std::string left = panel.location.FullPath(), above = AddBackslash(place->FullPath());
  const std::string name = left.starts_with(above) ? left.substr(above.size()) : "";
  LoadPanelPath(side, *place, {.branchView = false, .cursorName = name.substr(0, name.find('\\'))});
  panel.history.Forget();
}

}  // namespace

Side SideOfHistory() {
  const Side side = ActivePanel();
  return Panel(side).view == PanelView::Tree && Panel(Other(side)).view != PanelView::Tree ? Other(side)
                                                                                           : side;
}

void GoInDirHistory(int direction) {
  const Side side = SideOfHistory();
  DirHistory& history = Panel(side).history;
  OpenHistoryPlace(side, direction < 0 ? history.Back() : history.Forward());
}

void GotoDirHistoryEntry(Side side, int index) {
  OpenHistoryPlace(side, Panel(side).history.Go(index, CurrentSettings()->historyAppend));
}

void ReturnToLocalDir(Side side) {
  LoadPanelPath(side, {.path = Panel(side).GetLocalDir()});
}
