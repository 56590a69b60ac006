#include "panels/result_list.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace {

constexpr int kRowsAbove = 10;  // of a found file

// What was overwritten becomes "".
void FollowChanges(std::vector<std::string>& paths, const std::vector<PathChange>& changes) {
  std::map<std::string, std::size_t> byPath;  // sorted, so what lies below a folder stands together
  for (std::size_t i = 0; i < paths.size(); ++i) byPath.emplace(paths[i], i);
  for (const auto& [from, to] : changes) {
    if (const auto overwritten = byPath.extract(to)) paths[overwritten.mapped()].clear();
    std::vector<std::size_t> moved;
    if (const auto itself = byPath.extract(from)) moved.push_back(itself.mapped());
    const std::string inside = AddBackslash(from);
    for (auto each = byPath.lower_bound(inside); each != byPath.end() && each->first.starts_with(inside);
         each = byPath.erase(each))
      moved.push_back(each->second);
    for (const std::size_t i : moved) byPath.emplace(paths[i].replace(0, from.size(), to), i);
  }
}

}  // namespace

void ShowResultsInPanel(Side side, tfilecollection list, PanelListKind kind) {
  PanelState& panel = Panel(side);
  if (panel.view != PanelView::Tree && panel.listKind == PanelListKind::Location)
    panel.savedView = panel.view;
  panel.view = PanelView::Full;
  panel.listKind = kind;
  panel.listing = Listing::Changed;
  panel.branchView = false;
  panel.infoText = LoadLangString(text::kSearchResult);
  panel.SetList(std::move(list));
  panel.RestorePanelPosition({});
  panel.SetPath({});
}

void GoToFoundFile(Side side, std::string_view path) {
  path = DelBackslash(path);
  const std::size_t slash = path.find('/');
  const std::string_view inner = slash == path.npos ? std::string_view() : path.substr(slash + 1);
  PanelState& panel = Panel(side);
  BackToFiles(panel);
  LoadPanelPath(side, slash == path.npos ? Location{.path = std::string(FolderOf(path))}
                                         : InArchive(path.substr(0, slash), FolderOf(inner)));
  int row = panel.List().FindItemNoCase(NameOf(path));
  if (row < 0 && !inner.empty()) row = panel.List().FindItemNoCase(inner);
  if (row < 0) return;
  if (panel.view == PanelView::Full) panel.rows.SetTop(std::max(row - kRowsAbove, 0));
  panel.rows.SetCursor(row);
  panel.lastCursor = row;
}

bool ListsLocalFiles(const PanelState& panel) {
  return panel.listKind != PanelListKind::Location || panel.location.Kind() == PlaceKind::Folder;
}

Location PlaceOfEntries(const PanelState& panel) {
  return panel.listKind == PanelListKind::Location ? panel.location : Location{.path = ProgramPath("/")};
}

void RemoveFromResults(PanelState& panel, const std::function<bool(const tfileitem& item)>& unwanted) {
  const int cursor = panel.rows.Cursor(), top = panel.rows.Top();
  int above = 0;
  tfilecollection list = panel.TakeList();
  for (int row = list.Count() - 1; row >= 0; --row) {
    if (!unwanted(list[row])) continue;
    above += row < cursor;
    // The line below a group of results belongs to its last entry that is left.
    if (row > 0 && (list[row].Flags & flag::kGroupEnd)) list[row - 1].Flags |= flag::kGroupEnd;
  }
  list.RemoveIf(unwanted);
  panel.SetList(std::move(list));
  panel.rows.SetTop(top);
  panel.rows.SetCursor(std::min(cursor - above, panel.List().Count() - 1));
}

void RereadResults(PanelState& panel) {
  std::vector<std::string> paths;
  for (const FileItemPtr& item : panel.List()) paths.push_back(item->Name);
  const auto gone = AwaitForPanel([paths = std::move(paths)](Progress& progress, OperationHost&) {
    std::unordered_set<std::string> missing;
    for (const std::string& path : paths) {
      Entry entry;
      if (!progress.GoOn()) break;
      if (const IoError error = StatItself(path, entry); error == io::kNotFound || error == io::kNoPath)
        missing.insert(path);
    }
    return missing;
  });
  if (gone && !gone->empty())
    RemoveFromResults(panel, [&](const tfileitem& item) { return gone->contains(item.Name); });
}

void RenameInResults(PanelState& panel, const std::vector<PathChange>& changes) {
  std::vector<std::string> paths;
  for (const FileItemPtr& item : panel.List()) paths.push_back(item->Name);
  FollowChanges(paths, changes);
  PanelPosition position = panel.SavePanelPosition();
  const std::string cursor = position.cursor;
  const ListOrder order = panel.List().Order();
  std::vector<FileItemPtr> items;
  auto path = paths.begin();
  for (const FileItemPtr& old : panel.List()) {
    const std::string& now = *path++;
    if (now.empty()) {  // the line below its group stays
      if (!items.empty()) items.back()->Flags |= old->Flags & flag::kGroupEnd;
      continue;
    }
    if (old->Name == cursor) position.cursor = now;
    auto item = std::make_unique<tsearchfileitem>(static_cast<const FileData&>(*old));
    if (const auto* found = dynamic_cast<const tsearchfileitem*>(old.get())) item->Locator = found->Locator;
    item->Marks = old->Marks;
    item->Name = now;
    items.push_back(std::move(item));
  }
  tfilecollection list(order);
  list.InsertAll(std::move(items));
  panel.SetList(std::move(list));
  panel.RestorePanelPosition(position);
}
