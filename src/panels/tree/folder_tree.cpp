#include "panels/tree/folder_tree.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <numeric>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "foundation/files/tree_walk.h"
#include "foundation/text/name_order.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"

namespace {

constexpr std::chrono::milliseconds kTell{100}, kShowPart{300};

int DepthOf(std::string_view path) {
  return static_cast<int>(std::count(path.begin(), path.end(), '\\'));
}

// The paths with all their parents, as a tree whose levels get sorted.
class Sorter {
 public:
  explicit Sorter(std::vector<std::string> paths) {
    nodes_.reserve(paths.size());
    index_.reserve(paths.size());
    for (std::string& path : paths) Add(std::move(path));
  }

  std::vector<std::string> Sorted() {
    std::vector<int> order(nodes_.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [this](int a, int b) {
      const Node &first = nodes_[a], &second = nodes_[b];
      if (first.parent != second.parent) return first.parent < second.parent;
      return std::tie(first.key, first.path) < std::tie(second.key, second.path);
    });
    std::vector<int> begins(nodes_.size() + 2, 0);  // of the subfolders of each node, those of the root first
    for (const Node& node : nodes_) ++begins[node.parent + 2];
    std::partial_sum(begins.begin(), begins.end(), begins.begin());

    std::vector<std::string> sorted;
    sorted.reserve(nodes_.size());
    std::vector<int> open;
    const auto enter = [&](int node) {
      for (int i = begins[node + 2]; i-- > begins[node + 1];) open.push_back(order[i]);
    };
    for (enter(-1); !open.empty();) {
      const int node = open.back();
      open.pop_back();
      sorted.push_back(std::move(nodes_[node].path));
      enter(node);
    }
    return sorted;
  }

 private:
  struct Node {
    std::string path, key;
    int parent;
  };

  void Add(std::string path) {
    int parent = -1;
    if (const std::size_t end = path.rfind('\\'); end != path.npos) {
      const auto known = index_.find(path.substr(0, end));
      parent = known != index_.end() ? known->second : AddParents(path);
    }
    Insert(std::move(path), parent);
  }

  int AddParents(const std::string& path) {
    int parent = -1;
    for (std::size_t end = path.find('\\'); end != path.npos; end = path.find('\\', end + 1))
      parent = Insert(path.substr(0, end), parent);
    return parent;
  }

  int Insert(std::string path, int parent) {
    const auto [place, isNew] = index_.try_emplace(path, static_cast<int>(nodes_.size()));
    if (isNew) nodes_.push_back({std::move(path), NameKey(NameOf(place->first)), parent});
    return place->second;
  }

  std::vector<Node> nodes_;
  std::unordered_map<std::string, int> index_;
};

}  // namespace

std::vector<std::string> InTreeOrder(std::vector<std::string> paths) {
  return Sorter(std::move(paths)).Sorted();
}

FolderTree::FolderTree(std::string_view root, std::vector<std::string> folders) : root_(root) {
  rows_.reserve(folders.size() + 1);
  rows_.emplace_back();
  for (std::string& folder : folders) {
    const int depth = DepthOf(folder);
    rows_.push_back({.path = std::move(folder), .depth = depth});
  }
  DrawLines();
}

std::string_view FolderTree::Name(int row) const {
  return row == 0 ? std::string_view(root_) : NameOf(rows_[row].path);
}

TreeRow FolderTree::TreeRowOf(int row) const {
  const Row& shown = rows_[row];
  return {.depth = shown.depth, .lines = shown.lines, .expanded = IsExpanded(row), .hidden = shown.hidden};
}

int FolderTree::End(int row) const {
  int end = row + 1;
  while (end < Count() && rows_[end].depth > rows_[row].depth) ++end;
  return end;
}

int FolderTree::Find(std::string_view path) const {
  for (;;) {
    int folded = 0;
    for (int row = 0; row < Count(); ++row) {
      if (rows_[row].path == path) return row;
      if (!folded && rows_[row].path.size() == path.size() && SameFolded(rows_[row].path, path)) folded = row;
    }
    if (folded || path.empty()) return folded;
    path = path.substr(0, path.find('\\') == path.npos ? 0 : path.rfind('\\'));
  }
}

void FolderTree::SetSubfolders(int row, std::vector<Subfolder> subfolders) {
  const int end = End(row), depth = rows_[row].depth + 1;
  std::unordered_map<std::string_view, int> shown;
  for (int child = row + 1; child < end; child = End(child)) shown[Name(child)] = child;

  std::vector<Row> below;
  const std::string folder = row == 0 ? "" : rows_[row].path + "\\";
  for (Subfolder& subfolder : subfolders) {
    const auto old = shown.find(subfolder.name);
    below.push_back({.path = folder + subfolder.name, .depth = depth, .hidden = subfolder.hasSubfolders});
    if (old == shown.end() || !IsExpanded(old->second)) continue;
    below.back().hidden = false;
    for (int kept = old->second + 1, last = End(old->second); kept < last; ++kept)
      below.push_back(rows_[kept]);
  }
  rows_[row].hidden = false;
  rows_.erase(rows_.begin() + row + 1, rows_.begin() + end);
  rows_.insert(rows_.begin() + row + 1, std::make_move_iterator(below.begin()),
               std::make_move_iterator(below.end()));
  DrawLines();
}

bool FolderTree::Collapse(int row) {
  if (!IsExpanded(row)) return false;
  rows_.erase(rows_.begin() + row + 1, rows_.begin() + End(row));
  rows_[row].hidden = true;
  DrawLines();
  return true;
}

// From the last row up: which levels go on below.
void FolderTree::DrawLines() {
  std::uint64_t below = 0;
  for (auto row = rows_.rbegin(); row != rows_.rend(); ++row) {
    row->lines = below;
    if (row->depth < 0 || row->depth >= kTreeLevels) continue;
    const std::uint64_t level = std::uint64_t{1} << row->depth;
    below = (below & (level - 1)) | level;
  }
}

std::vector<Subfolder> ReadSubfolders(std::string_view folder, std::stop_token stop) {
  std::vector<std::pair<std::string, Subfolder>> found;  // by their place in the order of names
  const std::string start = AddBackslash(folder);
  DirReader reader;
  if (reader.Open(start, true)) return {};
  for (Entry entry; !stop.stop_requested() && reader.Next(entry) == 0;) {
    if (!entry.IsFolder() || IsDotDir(entry.name)) continue;
    const bool more = HasSubDirs(start + entry.name);
    std::string key = NameKey(entry.name);
    found.emplace_back(std::move(key), Subfolder{.name = std::move(entry.name), .hasSubfolders = more});
  }
  std::stable_sort(found.begin(), found.end(), [](auto& a, auto& b) { return a.first < b.first; });
  std::vector<Subfolder> subfolders;
  subfolders.reserve(found.size());
  for (auto& each : found) subfolders.push_back(std::move(each.second));
  return subfolders;
}

ScannedTree ScanDirTree(std::string_view root, Progress& progress,
                        const std::function<void(std::vector<std::string> folders)>& part) {
  using Clock = std::chrono::steady_clock;
  ScannedTree tree;
  TreeWalk walk(root,
                {.stop = progress.StopToken(), .namesOnly = true, .enterStart = true, .wholeDrive = true});
  auto tell = Clock::now() + kTell, show = tell;
  while (const TreeStep* step = walk.Next()) {
    const bool link = step->kind == TreeStep::File && step->entry.IsFolder();
    if (step->depth == 0 || (step->kind != TreeStep::Folder && !link)) continue;
    tree.folders.push_back(step->path.substr(root.size()));
    const auto now = Clock::now();
    if (now < tell) continue;
    progress.Text(FormatText(text::kReadingFolders, static_cast<int>(tree.folders.size())));
    tell = now + kTell;
    if (!part || now < show) continue;
    part(InTreeOrder(tree.folders));
    const auto spent = Clock::now() - now;
    show = now + std::max<Clock::duration>(kShowPart, spent * 10);  // a tenth of the time at most
  }
  tree.complete = !walk.Stopped();
  tree.folders = InTreeOrder(std::move(tree.folders));
  return tree;
}
