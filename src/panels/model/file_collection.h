// The sorted list of entries behind each panel, operation, search result and tree. It owns its entries and
// keeps their totals.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "panels/model/file_item.h"

enum SortType : int {
  kSortName = 0,
  kSortExtension = 1,
  kSortSize = 2,
  kSortDate = 3,
  kSortUnsorted = 4,  // as listed, folders first
  kSortResults = 5,   // by the last part of the name, then extension, size, date
  kSortSource = 6,    // as listed, folders not first
};
// The sort order that settings and folder tabs have stored as this number. Orders that only generated lists
// have are not stored: none.
std::optional<SortType> SavedSortType(int number);

struct ListOrder {
  SortType type = kSortUnsorted;
  bool descending = false;
  bool dirsByName = false;    // folders always by name, ascending
  bool lastPartOnly = false;  // a branch view: names compare without their folders
  bool operator==(const ListOrder&) const = default;
};

using FileItemPtr = std::unique_ptr<tfileitem>;

class tfilecollection {
 public:
  tfilecollection() : tfilecollection(ListOrder()) {}
  explicit tfilecollection(ListOrder order, bool duplicates = true)
      : order_(order), duplicates_(duplicates) {}

  int Count() const { return static_cast<int>(items_.size()); }
  bool Empty() const { return items_.empty(); }
  // Size and names are changed through the list only.
  tfileitem& operator[](int index) const { return *items_[index]; }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  const ListOrder& Order() const { return order_; }
  int FileCount() const { return fileCount_; }  // all but folders
  std::int64_t SizeSum() const { return sizeSum_; }

  // Whatever builds a list collects first and calls InsertAll: sorted once, in exactly the order of single
  // insertions. Of entries that compare equal the newest stands first (unsorted lists: last). Without
  // duplicates an equal entry is refused.
  void InsertAll(std::vector<FileItemPtr> added);
  void InsertAll(std::vector<FileData> added);
  int Insert(FileItemPtr item);  // its index, -1 when refused
  void RemoveIf(const std::function<bool(const tfileitem&)>& unwanted);
  void Sort(ListOrder order);  // as if the entries were inserted anew, from first to last
  void SetItemSize(int index, std::int64_t size);

  // The first entry with that name, or -1. Who looks up many names makes a NameIndex.
  int FindItemExact(std::string_view name) const;
  // The exact name when the list has it anywhere, else one that differs in case.
  int FindItemNoCase(std::string_view name) const;

 private:
  void Tally(const tfileitem& item, int sign);

  std::vector<FileItemPtr> items_;
  ListOrder order_;
  bool duplicates_;
  int fileCount_ = 0;
  std::int64_t sizeSum_ = 0;
  int ranks_ = -1;  // list_sorter.h
};

// For looking up many names in one list, which must not change meanwhile. Of several entries the first after
// `start` is taken, else the first of all; only a name that is nowhere exactly is looked up ignoring case.
class NameIndex {
 public:
  explicit NameIndex(const tfilecollection& list);
  int Find(std::string_view name, int start = -1);  // -1: none
  int FindExact(std::string_view name, int start = -1) const;

 private:
  // Rows by the hash of their names: the first row of each slot, and for each row the next one.
  struct Table {
    std::vector<int> first, next;
    std::vector<std::uint32_t> hashes;
    void Fill(std::vector<std::uint32_t> hashesOfRows);
    int Pick(std::uint32_t hash, int start, const std::function<bool(int row)>& same) const;
  };

  const tfilecollection& list_;
  Table exact_, folded_;
  std::vector<std::string> foldedNames_;
};
