// A sorted list of entries: of a panel, an operation, a search, a tree. It owns its entries and keeps their
// totals.
//
//   tfilecollection list({.type = kSortDate, .descending = true});
//   list.InsertAll(std::move(entries));  // sorts once; Insert for each would be slow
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
// The sort order for a number from the settings. std::nullopt: it is none, or one that only search results
// have.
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
  // Change sizes only by SetItemSize, which keeps the totals right, and names not at all: lists are sorted.
  tfileitem& operator[](int index) const { return *items_[index]; }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  const ListOrder& Order() const { return order_; }
  int FileCount() const { return fileCount_; }  // all but folders
  std::int64_t SizeSum() const { return sizeSum_; }

  // Gives the same order as single insertions would. Of entries that compare equal the one inserted last
  // stands first, in unsorted lists last. A list without duplicates refuses an entry that equals one in it.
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
  int ranks_ = -1;  // the order of names in tfileitem::NameRank, see SortFileItems (list_sorter.h)
};

// Looks up many names in one list, each in constant time. The list must not change meanwhile. Of several
// entries with the name it takes the first one after `start`, else the first of all. Find takes a name that
// differs in case only when the exact one is nowhere.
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
