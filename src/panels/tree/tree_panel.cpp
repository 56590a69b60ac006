#include "panels/tree/tree_panel.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/name_order.h"
#include "foundation/text/path_text.h"
#include "panels/load.h"
#include "panels/tree/folder_tree.h"
#include "panels/tree/tree_cache.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

struct PanelTree {
  FolderTree tree;
  std::string current;   // full path of the folder that the other panel shows
  unsigned version = 0;  // of the caches when it was read
  enum { Levels, WholeDrive, StoppedScan } source = Levels;
};

PanelTree& TreeOf(Side side) {
  static PanelTree trees[2];
  return trees[side];
}

// A level of the tree as it is on the disk.
struct Level {
  std::string path;  // below the root
  std::vector<Subfolder> subfolders;
};
using Levels = std::vector<Level>;

// Reads the subfolders of these folders in a worker. std::nullopt: the user gave it up.
std::optional<Levels> ReadLevels(const std::string& root, std::vector<std::string> paths) {
  auto levels = AwaitForPanel([=](Progress& progress, OperationHost&) {
    Levels levels;
    for (const std::string& path : paths)
      levels.push_back({path, ReadSubfolders(root + path, progress.StopToken())});
    return progress.GoOn() ? levels : Levels();
  });
  return levels && !levels->empty() ? std::move(levels) : std::nullopt;
}

bool CanBeListed(const std::string& root) {
  return AwaitForPanel([=](Progress&, OperationHost&) { return IsDirectory(root); }).value_or(false);
}

void SetLevels(FolderTree& tree, Levels levels) {
  for (Level& level : levels) {
    const int row = tree.Find(level.path);
    if (tree.Path(row) == level.path) tree.SetSubfolders(row, std::move(level.subfolders));
  }
}

void MarkCurrent(Side side) {
  const PanelTree& shown = TreeOf(side);
  PanelState& panel = Panel(side);
  for (int row = 0; row < panel.List().Count(); ++row)
    if (panel.List()[row].Marks & mark::kOpened) panel.SetMark(row, mark::kOpened, false);
  if (!shown.current.starts_with(shown.tree.Root())) return;
  const std::string_view path = std::string_view(shown.current).substr(shown.tree.Root().size());
  if (const int row = shown.tree.Find(path); shown.tree.Path(row) == path)
    panel.SetMark(row, mark::kOpened, true);
}

// Makes the rows of the tree the panel's list. Cursor and top line stay on their folders.
void Show(Side side) {
  const FolderTree& tree = TreeOf(side).tree;
  PanelListing listing;
  listing.place.path = tree.Root();
  listing.items.reserve(tree.Count());
  for (int row = 0; row < tree.Count(); ++row) {
    listing.items.push_back(std::make_unique<tfileitem>(
        FileData{.Name = row == 0 ? kTreeRootName : tree.Path(row), .Seq = row, .Attr = attr::kFolder}));
    listing.items.back()->Place = static_cast<std::uint32_t>(row);
  }
  InstallListing(side, std::move(listing), {.keepPosition = true, .record = false});
  MarkCurrent(side);
  Panel(side).rows.AllChanged();
}

// Expands the tree down to the folder, as far as it exists, and gives its row.
int Reveal(Side side, std::string_view path) {
  FolderTree& tree = TreeOf(side).tree;
  const int start = tree.Find(path);
  if (tree.Path(start).size() >= path.size()) return start;
  const auto read = [root = tree.Root(), at = tree.Path(start), path = std::string(path)](
                        Progress& progress, OperationHost&) mutable {
    Levels levels;
    while (at.size() < path.size()) {
      levels.push_back({at, ReadSubfolders(root + at, progress.StopToken())});
      const std::string below = path.substr(at.empty() ? 0 : at.size() + 1);
      const std::string_view name = std::string_view(below).substr(0, below.find('\\'));
      const std::vector<Subfolder>& subfolders = levels.back().subfolders;
      auto next =
          std::find_if(subfolders.begin(), subfolders.end(), [&](auto& each) { return each.name == name; });
      if (next == subfolders.end())
        next = std::find_if(subfolders.begin(), subfolders.end(), [&](auto& each) {
          return each.name.size() == name.size() && SameFolded(each.name, name);
        });
      if (next == subfolders.end() || !progress.GoOn()) break;
      at += (at.empty() ? "" : "\\") + next->name;
    }
    return levels;
  };
  std::optional<Levels> levels = AwaitForPanel(read);
  if (!levels) return start;
  SetLevels(tree, std::move(*levels));
  Show(side);
  return tree.Find(path);
}

bool ShowsTree(Side side, const std::string& root) {
  const tfilecollection& list = Panel(side).List();
  return !list.Empty() && list[0].IsTreeRoot() && TreeOf(side).tree.Root() == root;
}

// With the setting oldStyleTree: all folders of the drive, from the cache when there is one.
bool LoadWholeTree(Side side, const std::string& root) {
  PanelTree& shown = TreeOf(side);
  const bool scan = Panel(side).listing == Listing::Stale;
  const unsigned version = TreeCacheVersion();
  const bool same = ShowsTree(side, root) && shown.source != PanelTree::Levels;
  if (same && !scan && shown.version == version) return true;
  const bool stoppedBefore = same && !scan && shown.source == PanelTree::StoppedScan;
  struct Read {
    FolderTree tree;
    bool complete = true;
  };
  auto read = AwaitForPanel([=](Progress& progress, OperationHost& host) -> Read {
    std::optional<std::vector<std::string>> cached;
    if (!scan) cached = LoadTreeCache(root);
    if (cached) return {FolderTree(root, std::move(*cached))};
    if (stoppedBefore) return {};  // only Ctrl+R begins again what the user has stopped
    ScannedTree scanned = ScanDirTree(root, progress);
    if (scanned.complete)
      SaveTreeCache(root, scanned.folders);
    else
      host.Beep(BeepKind::Default);
    return {FolderTree(root, std::move(scanned.folders)), scanned.complete};
  });
  if (!read) return same;
  if (read->tree.Count() > 0) {
    shown.tree = std::move(read->tree);
    shown.source = read->complete ? PanelTree::WholeDrive : PanelTree::StoppedScan;
  }
  shown.version = version;
  return true;
}

// Without that setting: reads the levels that are expanded.
bool LoadLevels(Side side, const std::string& root) {
  FolderTree& tree = TreeOf(side).tree;
  const bool same = ShowsTree(side, root);
  std::vector<std::string> expanded;
  for (int row = 0; same && row < tree.Count(); ++row)
    if (tree.IsExpanded(row)) expanded.push_back(tree.Path(row));
  if (expanded.empty()) expanded.emplace_back();
  std::optional<Levels> levels = ReadLevels(root, std::move(expanded));
  if (!levels) return same;
  if (!same) tree = FolderTree(root);
  TreeOf(side).source = PanelTree::Levels;
  SetLevels(tree, std::move(*levels));
  return true;
}

}  // namespace

bool LoadTreePanel(Side side, const Location& place, const LoadOptions& options) {
  if (place.Kind() != PlaceKind::Folder || !IsAbsolutePath(place.path)) return false;
  std::string root = AddBackslash(CutToRoot(place.path));
  if (root[0] >= 'A' && root[0] <= 'Z') root[0] |= 0x20;
  PanelState& panel = Panel(side);
  if (!CanBeListed(root)) return false;
  const bool loaded = CurrentSettings()->oldStyleTree ? LoadWholeTree(side, root) : LoadLevels(side, root);
  if (!loaded && options.quiet) return false;
  if (!loaded) TreeOf(side).tree = FolderTree(root);
  const std::string wanted = TakeCursorName(panel, options);
  Show(side);
  if (!wanted.empty()) {
    const bool full = wanted.size() > root.size() && SameNoCase(wanted.substr(0, root.size()), root);
    panel.rows.SetCursor(Reveal(side, full ? wanted.substr(root.size()) : wanted));
  }
  return true;
}

TreeRow PanelTreeRow(Side side, int row) {
  const FolderTree& tree = TreeOf(side).tree;
  return row >= 0 && row < tree.Count() ? tree.TreeRowOf(row) : TreeRow{.depth = -1};
}

void ExpandPanelTreeItem(Side side) {
  FolderTree& tree = TreeOf(side).tree;
  ListState& rows = Panel(side).rows;
  const int row = rows.Cursor();
  if (row >= tree.Count()) return;
  std::optional<Levels> levels = ReadLevels(tree.Root(), {tree.Path(row)});
  if (!levels) return;
  SetLevels(tree, std::move(*levels));
  Show(side);
  const int last = tree.End(row) - 1, visible = rows.RowsPerColumn();
  if (last >= rows.Top() + visible) rows.SetTop(std::min(row, last - visible + 1));
}

bool CollapsePanelTreeItem(Side side) {
  FolderTree& tree = TreeOf(side).tree;
  const int row = Panel(side).rows.Cursor();
  if (row >= tree.Count() || !tree.Collapse(row)) return false;
  Show(side);
  return true;
}

void ToggleTreeItem(Side side) {
  const TreeRow row = PanelTreeRow(side, Panel(side).rows.Cursor());
  if (Panel(side).view != PanelView::Tree || row.depth < 0) return;
  if (row.expanded)
    CollapsePanelTreeItem(side);
  else if (row.hidden)
    ExpandPanelTreeItem(side);
}

void GoToTreeParent(Side side) {
  ListState& rows = Panel(side).rows;
  const int depth = PanelTreeRow(side, rows.Cursor()).depth;
  int row = rows.Cursor();
  while (row > 0 && PanelTreeRow(side, row).depth >= depth) --row;
  rows.SetCursor(row);
}

void ShowPathInTreePanel(std::string_view path, Side side) {
  PanelState& panel = Panel(side);
  if (panel.view != PanelView::Tree || KindOfPath(path) != PlaceKind::Folder || !IsAbsolutePath(path)) return;
  const std::string root = AddBackslash(CutToRoot(path));
  if (!SameNoCase(TreeOf(side).tree.Root(), root)) LoadPanelPath(side, {.path = root}, {.record = false});
  const FolderTree& tree = TreeOf(side).tree;
  if (!SameNoCase(tree.Root(), root)) return;
  const int row = Reveal(side, DelBackslash(path.substr(std::min(root.size(), path.size()))));
  SetCurrentTreeRow(side, row);
  panel.rows.SetCursor(row);
}

void SetCurrentTreeRow(Side side, int row) {
  PanelTree& shown = TreeOf(side);
  shown.current = row >= 0 && row < shown.tree.Count() ? shown.tree.FullPath(row) : "";
  MarkCurrent(side);
}
