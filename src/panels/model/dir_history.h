// Where a panel has been: up to 50 places to go back to and forward again.
#pragma once

#include <optional>
#include <vector>

#include "panels/model/location.h"

class DirHistory {
 public:
  static constexpr int kMost = 50;

  // The panel shows this place now. When it was reached by Back, Forward or Go, the position moves there and
  // what lies after it stays.
  void Add(const Location& place);

  // The place to load. The position moves only when the panel records the place; Forget after a failed load.
  std::optional<Location> Back();
  std::optional<Location> Forward();
  std::optional<Location> Go(int index, bool append = false);  // append: record it as a new place
  void Forget() { wanted_ = -1; }
  void RemoveArchive(std::string_view file);  // all places in it, when that copy of an inner archive is gone

  int Position() const { return position_; }  // index of the current place, -1 while empty
  int Count() const { return static_cast<int>(places_.size()); }
  const Location& operator[](int index) const { return places_[index]; }

 private:
  std::optional<Location> Want(int index);

  std::vector<Location> places_;  // the oldest first
  int position_ = -1, wanted_ = -1;
};
