// A list that keeps its items in order and finds them by halving. Items are values or smart pointers; the
// order always gets the objects themselves.
#pragma once

#include <algorithm>
#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

// What happens to an item that equals one already present.
enum class EqualItems { Refuse, NewestFirst, OldestFirst };

// `Less` is a strict order over the objects, and over an object and a key in both positions when Search gets
// keys of another type.
template <class Item, class Less>
class TSortedCollection {
 public:
  explicit TSortedCollection(Less less = {}, EqualItems equal = EqualItems::Refuse)
      : less_(std::move(less)), equal_(equal) {}

  int Count() const { return static_cast<int>(items_.size()); }
  bool Empty() const { return items_.empty(); }
  const Item& operator[](int index) const { return items_[index]; }
  Item& operator[](int index) { return items_[index]; }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  struct Place {
    int index;  // of the first equal item, else where the key belongs
    bool found;
  };
  Place Search(const auto& key) const {
    auto at = std::lower_bound(items_.begin(), items_.end(), key, [&](const Item& item, const auto& k) {
      return less_(Object(item), Object(k));
    });
    return {static_cast<int>(at - items_.begin()), at != items_.end() && !less_(Object(key), Object(*at))};
  }

  // This very item among its equals (pointers: the same object; values: one that is ==), or -1.
  int IndexOf(const auto& item) const {
    for (int i = Search(item).index; i < Count() && !less_(Object(item), Object(items_[i])); i++)
      if (Same(items_[i], item)) return i;
    return -1;
  }

  // False when refused; the item then stays with the caller.
  bool Insert(Item&& item) {
    Place place = Search(item);
    if (place.found && equal_ == EqualItems::Refuse) return false;
    auto at = items_.begin() + place.index;
    if (equal_ == EqualItems::OldestFirst)
      at = std::upper_bound(at, items_.end(), item,
                            [&](const Item& a, const Item& b) { return ItemLess(a, b); });
    items_.insert(at, std::move(item));
    return true;
  }

  // The same list as inserting one after the other, but sorted once. Refused items stay in `added`.
  void InsertAll(std::vector<Item>& added) {
    auto less = [&](const Item& a, const Item& b) { return ItemLess(a, b); };
    if (equal_ == EqualItems::NewestFirst) std::reverse(added.begin(), added.end());
    if (!std::is_sorted(added.begin(), added.end(), less)) std::stable_sort(added.begin(), added.end(), less);

    std::vector<Item> old = std::move(items_), refused;
    items_.clear();
    items_.reserve(old.size() + added.size());
    auto o = old.begin();
    for (Item& item : added) {
      while (o != old.end() && (equal_ == EqualItems::NewestFirst ? less(*o, item) : !less(item, *o)))
        items_.push_back(std::move(*o++));
      bool taken = equal_ != EqualItems::Refuse || items_.empty() || less(items_.back(), item);
      (taken ? items_ : refused).push_back(std::move(item));
    }
    std::move(o, old.end(), std::back_inserter(items_));
    added = std::move(refused);
  }

  Item Take(int index) {
    Item item = std::move(items_[index]);
    items_.erase(items_.begin() + index);
    return item;
  }
  std::vector<Item> TakeAll() { return std::exchange(items_, {}); }

  // Another order for the items, as if they were inserted anew from the first to the last.
  void Reorder(Less less, EqualItems equal) {
    less_ = std::move(less);
    equal_ = equal;
    std::vector<Item> items = TakeAll();
    InsertAll(items);
  }

 private:
  static const auto& Object(const auto& item) {
    if constexpr (requires { *item; })
      return *item;
    else
      return item;
  }
  static bool Same(const Item& a, const auto& b) {
    if constexpr (requires { *a; })
      return &Object(a) == &Object(b);
    else
      return a == b;
  }
  bool ItemLess(const Item& a, const Item& b) const { return less_(Object(a), Object(b)); }

  std::vector<Item> items_;
  Less less_;
  EqualItems equal_;
};
