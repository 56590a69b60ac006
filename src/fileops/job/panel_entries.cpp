#include "fileops/job/panel_entries.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/text/path_text.h"
#include "panels/model/shell_place.h"
#include "panels/result_list.h"

namespace {

bool IsFinished(EntryStates::State state) {
  return state == EntryStates::Done || state == EntryStates::Skipped;
}

}  // namespace

PanelEntries TakeEntries(PanelState& panel) {
  PanelEntries taken{.folder = panel.GetPanelPath(), .entries = {}, .rows = {}, .list = panel.listNumber};
  const bool inShell = panel.listKind == PanelListKind::Location && panel.location.Kind() == PlaceKind::Shell;
  for (const int row : panel.PrepareSelection()) {
    const tfileitem& item = panel.List()[row];
    if (item.IsParent() || item.IsTreeRoot()) continue;
    if (inShell && !(item.Flags & flag::kHasPath)) continue;  // a drive, a server, a printer
    taken.entries.push_back(WithRealPath(item));
    taken.rows.push_back(row);
  }
  const auto isFull = [](const FileData& entry) { return IsAbsolutePath(entry.Name); };
  if (std::ranges::none_of(taken.entries, isFull)) return taken;
  for (FileData& entry : taken.entries)
    if (!isFull(entry)) entry.Name.insert(0, taken.folder);
  taken.folder.clear();
  return taken;
}

PanelEntries InCommonFolder(std::vector<FileData> entries) {
  std::string folder(FolderOf(entries.at(0).Name));
  for (const FileData& entry : entries)
    while (!entry.Name.starts_with(folder))
      folder = IsRootPath(folder) ? "" : std::string(FolderOf(DelBackslash(folder)));
  for (FileData& entry : entries) entry.Name.erase(0, folder.size());
  return {.folder = folder, .entries = std::move(entries), .rows = {}};
}

PanelFollower::PanelFollower(PanelState& panel, const PanelEntries& taken)
    : panel_(panel),
      rows_(taken.rows),
      list_(taken.list),
      cursor_(panel.rows.Cursor()),
      top_(panel.rows.Top()) {
  // The panel may have been read again while the command's dialog was open.
  for (std::size_t i = 0; i < rows_.size(); ++i)
    names_.push_back(panel.listNumber == list_ ? panel.List()[rows_[i]].Name : taken.entries.at(i).Name);
  if (const tfileitem* item = panel.CursorItem()) cursorName_ = item->Name;
}

void PanelFollower::Follow(const EntryStates& notes) {
  if (panel_.listNumber != list_) FindRows();
  const std::vector<EntryStates::State> states = notes.States();
  // In runs: whoever draws the panel hears of each change.
  int first = 0, last = -1;
  for (; next_ < rows_.size() && IsFinished(states[next_]); ++next_) {
    const int row = rows_[next_];
    if (row < 0 || states[next_] != EntryStates::Done) continue;
    if (row != last + 1) {
      Deselect(first, last);
      first = row;
    }
    last = row;
  }
  Deselect(first, last);
  const std::size_t current = notes.Current();
  if (current >= rows_.size() || states[current] == EntryStates::Waiting) return;
  if (const int row = rows_[current]; row >= 0 && row != panel_.rows.Cursor()) panel_.rows.SetCursor(row);
}

void PanelFollower::Deselect(int first, int last) {
  if (first <= last && panel_.SelectedCount() > 0) panel_.Set(first, last, false);
}

void PanelFollower::LeaveGone(const EntryStates& notes) {
  if (panel_.listNumber != list_) FindRows();
  const std::vector<EntryStates::State> states = notes.States();
  int row = cursor_;
  for (std::size_t i = 0; i < rows_.size(); ++i)
    if (states[i] == EntryStates::Done && rows_[i] == row) ++row;
  panel_.rows.SetTop(top_);
  panel_.rows.SetCursor(std::min(row, panel_.List().Count() - 1));
}

// The panel was read again while the job ran.
void PanelFollower::FindRows() {
  list_ = panel_.listNumber;
  NameIndex index(panel_.List());
  for (std::size_t i = 0; i < names_.size(); ++i) rows_[i] = index.FindExact(names_[i]);
  if (const int row = index.FindExact(cursorName_); row >= 0) cursor_ = row;
}

void RemoveGone(PanelState& panel, const PanelEntries& taken, const EntryStates& notes) {
  const std::vector<EntryStates::State> states = notes.States();
  std::unordered_set<std::string> gone;
  for (std::size_t i = 0; i < states.size(); ++i)
    if (states[i] == EntryStates::Done) gone.insert(taken.PathOf(i));
  if (gone.empty()) return;

  const std::string folder = panel.GetPanelPath();
  const auto isGone = [&](const tfileitem& item) {
    return gone.contains(IsAbsolutePath(item.Name) ? item.Name : folder + item.Name);
  };
  RemoveFromResults(panel, isGone);
  panel.SetAll(false);
}
