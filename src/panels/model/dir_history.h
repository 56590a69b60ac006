// Where a panel has been, to go back and forward. Going back takes two steps, since the load may fail:
//
//   if (const auto place = history.Back()) Load(*place);  // the panel calls Add when it shows the place
//   history.Forget();                                     // ends the step when it does not
#pragma once

#include <optional>
#include <vector>

#include "panels/model/location.h"

class DirHistory {
 public:
  static constexpr int kMost = 50;

  // The panel shows this place now. After Back, Forward or Go only the position moves; any other place
  // removes the places after the position and is added there.
  void Add(const Location& place);

  // The place to load; std::nullopt: there is none that way.
  std::optional<Location> Back();
  std::optional<Location> Forward();
  std::optional<Location> Go(int index, bool append = false);  // append: record it as a new place
  void Forget() { wanted_ = -1; }
  void RemoveArchive(std::string_view file);  // removes all places in it: the archive's work copy is deleted

  int Position() const { return position_; }  // index of the current place, -1 while empty
  int Count() const { return static_cast<int>(places_.size()); }
  const Location& operator[](int index) const { return places_[index]; }

 private:
  std::optional<Location> Want(int index);

  std::vector<Location> places_;  // the oldest first
  int position_ = -1;
  int wanted_ = -1;  // the place that is being loaded; -1: no step has begun
};
