#include "panels/model/panel_state.h"

#include <algorithm>

#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/shell_place.h"
#include "platform/paths.h"

namespace {

constexpr SortType kLargestFirst[] = {kSortSize, kSortDate, kSortUnsorted};

}  // namespace

void PanelState::SetPath(Location place, bool record) {
  location = std::move(place);
  if (record && location.Kind() != PlaceKind::None) history.Add(location);
  std::string dir = GetPanelDir();
  if (HasDrive(dir)) localDir = dir;
  placeChanged.Notify();
}

std::string PanelState::GetLocalDir() const {
  return localDir.empty() ? StartRoot() : localDir;
}

std::string PanelState::AppendTreeCursorDir(std::string dir) const {
  const tfileitem* item = view == PanelView::Tree ? CursorItem() : nullptr;
  return item && !item->IsParent() && !item->IsTreeRoot() ? dir + item->Name + "\\" : dir;
}

tfileitem* PanelState::CursorItem() const {
  return IsValidPanelItem(rows.Cursor()) ? &list_[rows.Cursor()] : nullptr;
}

void PanelState::SetList(tfilecollection list) {
  list_ = std::move(list);
  listNumber++;
  CountSelection();
  rows.SetCount(list_.Count());
  rows.AllChanged();
}

tfilecollection PanelState::TakeList() {
  tfilecollection taken = std::move(list_);
  SetList(tfilecollection(taken.Order()));
  return taken;
}

ListOrder PanelState::Order() const {
  if (view == PanelView::Tree) return {.type = kSortSource};  // FolderTree has sorted the rows
  return {.type = sortType,
          .descending = sortDescending,
          .dirsByName = CurrentSettings()->sortDirsByName,
          .lastPartOnly = branchView};
}

void PanelState::SortPanelByColumn(SortType type) {
  sortDescending = type == sortType ? !sortDescending : std::ranges::count(kLargestFirst, type) > 0;
  sortType = type;
  Resort();
}

void PanelState::Resort() {
  if (view == PanelView::Tree) return;
  if (listKind != PanelListKind::Location && list_.Count() > 1) {
    for (const FileItemPtr& item : list_) item->Flags &= ~flag::kGroupEnd;
    listKind = PanelListKind::SearchResults;
    infoText = LoadLangStringQuiet(text::kSearchResult);
  }
  placeChanged.Notify();
  if (list_.Count() < 2) return;
  const tfileitem* cursor = CursorItem();
  const tfileitem* top = IsValidPanelItem(rows.Top()) ? &list_[rows.Top()] : nullptr;
  list_.Sort(Order());
  auto rowOf = [&](const tfileitem* wanted) {
    auto at = std::find_if(list_.begin(), list_.end(),
                           [&](const FileItemPtr& item) { return item.get() == wanted; });
    return static_cast<int>(at - list_.begin());
  };
  rows.SetTop(rowOf(top));
  rows.SetCursor(rowOf(cursor));
  lastCursor = rows.Cursor();
  rows.AllChanged();
}

void PanelState::SetItemSize(int index, std::int64_t size) {
  if (!IsValidPanelItem(index)) return;
  if (Has(index)) selected_.size -= list_[index].SizeForSum();
  list_.SetItemSize(index, size);
  if (Has(index)) selected_.size += list_[index].SizeForSum();
  list_[index].Marks |= mark::kCounted;
  list_[index].Color = -1;
  rows.RowsChanged(index, index);
}

void PanelState::ShowOnlySelected() {
  list_.RemoveIf([](const tfileitem& item) { return !item.IsParent() && !(item.Marks & mark::kSelected); });
  listing = Listing::Changed;
  rows.SetCount(list_.Count());
  rows.SetCursor(0);
  rows.AllChanged();
}

PanelPosition PanelState::SavePanelPosition() const {
  PanelPosition position{.topRow = rows.Top(), .cursorRow = rows.Cursor()};
  if (IsValidPanelItem(rows.Top())) position.top = list_[rows.Top()].Name;
  if (const tfileitem* item = CursorItem()) position.cursor = item->Name;
  return position;
}

void PanelState::RestorePanelPosition(const PanelPosition& position) {
  auto find = [&](const std::string& name) { return name.empty() ? -1 : list_.FindItemNoCase(name); };
  int top = find(position.top), cursor = find(position.cursor);
  const int distance = position.cursorRow - position.topRow;
  if (top < 0) top = cursor < 0 ? position.topRow : cursor - distance;
  if (cursor < 0) cursor = top + distance;
  rows.SetTop(top);
  rows.SetCursorPartly(std::min(cursor, list_.Count() - 1));
  // The user had scrolled the cursor out of view: it stays there.
  if (distance < 0 || distance >= rows.RowsPerColumn() * rows.Columns()) rows.SetTop(top);
  lastCursor = rows.Cursor();
}

bool PanelState::SetCursorToName(std::string_view name) {
  int row = location.Kind() == PlaceKind::Connection ? list_.FindItemExact(name) : list_.FindItemNoCase(name);
  if (row < 0) row = list_.FindItemNoCase("\\" + std::string(name));
  if (row < 0) return false;
  if (row >= rows.Top() + rows.RowsPerColumn() * rows.Columns())
    rows.SetTop(row - rows.RowsPerColumn() * rows.Columns() + 4);
  rows.SetCursor(row);
  lastCursor = row;
  return true;
}

void PanelState::CountSelection() {
  selected_ = {};
  for (const FileItemPtr& item : list_)
    if (item->Marks & mark::kSelected) CountSelected(*item, 1);
}

void PanelState::CountSelected(const tfileitem& item, int sign) {
  selected_.entries += sign;
  if (!item.IsDir()) selected_.files += sign;
  selected_.size += sign * item.SizeForSum();
}

void PanelState::Mark(int row, bool on) {
  tfileitem& item = list_[row];
  if (Has(row) == on || item.IsParent()) return;
  item.Marks ^= mark::kSelected;
  CountSelected(item, on ? 1 : -1);
}

void PanelState::Set(int first, int last, bool on) {
  if (first > last) std::swap(first, last);
  first = std::max(first, 0);
  last = std::min(last, list_.Count() - 1);
  for (int row = first; row <= last; row++) Mark(row, on);
  rows.RowsChanged(first, last);
}

int PanelState::SetWhere(const std::function<bool(int row)>& wanted, bool on) {
  int before = selected_.entries;
  for (int row = 0; row < list_.Count(); row++)
    if (Has(row) != on && wanted(row)) Mark(row, on);
  rows.AllChanged();
  return std::abs(selected_.entries - before);
}

void PanelState::SetMark(int index, std::uint8_t mark, bool on) {
  if (!IsValidPanelItem(index)) return;
  std::uint8_t& marks = list_[index].Marks;
  marks = static_cast<std::uint8_t>(on ? marks | mark : marks & ~mark);
  rows.RowsChanged(index, index);
}

std::vector<std::string> PanelState::SelectedNames() const {
  std::vector<std::string> names;
  names.reserve(selected_.entries);
  for (const FileItemPtr& item : list_)
    if (item->Marks & mark::kSelected) names.push_back(item->Name);
  return names;
}

void PanelState::SelectNames(const std::vector<std::string>& names) {
  for (int row = 0; row < list_.Count(); row++) Mark(row, false);
  NameIndex index(list_);
  int row = -1;
  for (const std::string& name : names) {
    row = index.Find(name, row);
    if (row >= 0) Mark(row, true);
  }
  rows.AllChanged();
}

void PanelState::RememberSelection() {
  remembered_ = SelectedNames();
}

void PanelState::RestoreRememberedSelection() {
  if (!remembered_.empty()) SelectNames(remembered_);
}

std::vector<int> PanelState::PrepareSelection() {
  RememberSelection();
  std::vector<int> taken;
  taken.reserve(selected_.entries);
  for (int row = 0; row < list_.Count() && selected_.entries > 0; row++)
    if (Has(row)) taken.push_back(row);
  const tfileitem* cursor = CursorItem();
  if (taken.empty() && cursor && !cursor->IsParent()) taken.push_back(rows.Cursor());
  return taken;
}

namespace {

struct Panels {
  PanelState sides[2];
  Side active = kLeft;
};

Panels& BothPanels() {
  static Panels panels;
  return panels;
}

}  // namespace

PanelState& Panel(Side side) {
  return BothPanels().sides[side];
}

Side ActivePanel() {
  return BothPanels().active;
}

void SetActivePanel(Side side) {
  BothPanels().active = side;
}

std::string PathOfEntry(const PanelState& panel, const tfileitem& entry) {
  if (entry.Flags & flag::kHasPath) return std::string(IdListOf(entry));
  return panel.location.PathOf(entry.Name);
}
