#include "panels/model/file_collection.h"

#include <algorithm>
#include <utility>

#include "foundation/text/name_order.h"
#include "panels/model/list_sorter.h"
#include "platform/unicode.h"

void tfilecollection::Tally(const tfileitem& item, int sign) {
  if (!item.IsDir()) fileCount_ += sign;
  sizeSum_ += sign * item.SizeForSum();
}

void tfilecollection::InsertAll(std::vector<FileData> added) {
  std::vector<FileItemPtr> items;
  items.reserve(added.size());
  for (FileData& data : added) items.push_back(std::make_unique<tfileitem>(std::move(data)));
  InsertAll(std::move(items));
}

void tfilecollection::InsertAll(std::vector<FileItemPtr> added) {
  // Few new entries look for their places; with many, sorting everything is cheaper.
  if (added.size() < items_.size() / 16) {
    for (FileItemPtr& item : added) Insert(std::move(item));
    return;
  }
  for (const FileItemPtr& item : added) Tally(*item, 1);
  // Equal entries stand in the list with the newest first, so they were inserted from its end.
  if (NewestFirst(order_)) std::reverse(items_.begin(), items_.end());
  if (items_.empty())
    items_ = std::move(added);
  else
    std::move(added.begin(), added.end(), std::back_inserter(items_));
  ranks_ = kNoRanks;
  SortFileItems(items_, order_, !duplicates_, ranks_);
  if (duplicates_) return;
  const tfileitem* previous = nullptr;
  RemoveIf([&](const tfileitem& item) {
    bool equal = previous && previous->Name == item.Name && CompareFileItems(*previous, item, order_) == 0;
    if (!equal) previous = &item;
    return equal;
  });
}

int tfilecollection::Insert(FileItemPtr item) {
  auto less = [&](const FileItemPtr& a, const FileItemPtr& b) {
    return CompareFileItems(*a, *b, order_) < 0;
  };
  auto [first, last] = std::equal_range(items_.begin(), items_.end(), item, less);
  auto at = NewestFirst(order_) ? first : last;
  if (!duplicates_) {
    // Names that the order treats alike, because they differ only in case, are different folders all the
    // same.
    at = std::lower_bound(first, last, item,
                          [](const FileItemPtr& a, const FileItemPtr& b) { return a->Name < b->Name; });
    if (at != last && (*at)->Name == item->Name) return -1;
  }
  Tally(*item, 1);
  ranks_ = kNoRanks;
  return static_cast<int>(items_.insert(at, std::move(item)) - items_.begin());
}

void tfilecollection::Sort(ListOrder order) {
  order_ = order;
  SortFileItems(items_, order_, !duplicates_, ranks_);
}

void tfilecollection::RemoveIf(const std::function<bool(const tfileitem&)>& unwanted) {
  std::erase_if(items_, [&](const FileItemPtr& item) {
    bool remove = unwanted(*item);
    if (remove) Tally(*item, -1);
    return remove;
  });
}

void tfilecollection::SetItemSize(int index, std::int64_t size) {
  tfileitem& item = *items_[index];
  sizeSum_ -= item.SizeForSum();
  item.Size = size;
  sizeSum_ += item.SizeForSum();
}

int tfilecollection::FindItemExact(std::string_view name) const {
  for (int i = 0; i < Count(); i++)
    if (items_[i]->Name == name) return i;
  return -1;
}

int tfilecollection::FindItemNoCase(std::string_view name) const {
  if (int exact = FindItemExact(name); exact >= 0) return exact;
  for (int i = 0; i < Count(); i++)
    if (SameFolded(items_[i]->Name, name)) return i;
  return -1;
}

namespace {

std::uint32_t HashOf(std::string_view name) {
  return static_cast<std::uint32_t>(std::hash<std::string_view>()(name));
}

}  // namespace

std::optional<SortType> SavedSortType(int number) {
  switch (const auto type = static_cast<SortType>(number)) {
    case kSortName:
    case kSortExtension:
    case kSortSize:
    case kSortDate:
    case kSortUnsorted:
      return type;
    case kSortResults:
    case kSortSource:
      break;
  }
  return std::nullopt;
}

void NameIndex::Table::Fill(std::vector<std::uint32_t> hashesOfRows) {
  hashes = std::move(hashesOfRows);
  std::size_t slots = 16;
  while (slots < hashes.size() * 2) slots *= 2;
  first.assign(slots, -1);
  next.resize(hashes.size());
  for (int row = static_cast<int>(hashes.size()) - 1; row >= 0; row--)
    next[row] = std::exchange(first[hashes[row] & (slots - 1)], row);
}

int NameIndex::Table::Pick(std::uint32_t hash, int start, const std::function<bool(int)>& same) const {
  int lowest = -1;
  for (int row = first[hash & (first.size() - 1)]; row >= 0; row = next[row]) {
    if (hashes[row] != hash || !same(row)) continue;
    if (row > start) return row;
    if (lowest < 0) lowest = row;
  }
  return lowest;
}

NameIndex::NameIndex(const tfilecollection& list) : list_(list) {
  std::vector<std::uint32_t> hashes(list.Count());
  for (int i = 0; i < list.Count(); i++) hashes[i] = HashOf(list[i].Name);
  exact_.Fill(std::move(hashes));
}

int NameIndex::FindExact(std::string_view name, int start) const {
  return exact_.Pick(HashOf(name), start, [&](int row) { return list_[row].Name == name; });
}

int NameIndex::Find(std::string_view name, int start) {
  int exact = FindExact(name, start);
  if (exact >= 0) return exact;
  if (folded_.first.empty()) {
    std::vector<std::uint32_t> hashes(list_.Count());
    foldedNames_.resize(list_.Count());
    for (int i = 0; i < list_.Count(); i++) hashes[i] = HashOf(foldedNames_[i] = FoldCase(list_[i].Name));
    folded_.Fill(std::move(hashes));
  }
  std::string folded = FoldCase(name);
  return folded_.Pick(HashOf(folded), start, [&](int row) { return foldedNames_[row] == folded; });
}
