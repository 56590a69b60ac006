#include "panels/model/dir_history.h"

#include <utility>

void DirHistory::Add(const Location& place) {
  int wanted = std::exchange(wanted_, -1);
  if (position_ >= 0 && places_[position_] == place) return;
  if (wanted >= 0 && places_[wanted] == place) {
    position_ = wanted;
    return;
  }
  // The wanted place could not be loaded and the panel shows another one, which replaces it in the list.
  if (wanted >= 0) position_ = wanted < position_ ? wanted - 1 : wanted;
  if (position_ + 1 < Count() && places_[position_ + 1] == place) {
    position_++;
    return;
  }
  places_.resize(position_ + 1);
  if (Count() == kMost) places_.erase(places_.begin());
  places_.push_back(place);
  position_ = Count() - 1;
}

// Equal neighbours become one: going back from one to the other would lead nowhere.
void DirHistory::RemoveArchive(std::string_view file) {
  std::vector<Location> kept;
  const int current = position_;
  for (int i = 0; i < Count(); ++i) {
    if (places_[i].ArchiveFile() != file && (kept.empty() || kept.back() != places_[i]))
      kept.push_back(places_[i]);
    if (i == current) position_ = static_cast<int>(kept.size()) - 1;
  }
  places_ = std::move(kept);
  wanted_ = -1;
}

std::optional<Location> DirHistory::Want(int index) {
  if (index < 0 || index >= Count()) return std::nullopt;
  wanted_ = index;
  return places_[index];
}

std::optional<Location> DirHistory::Back() {
  return Want(position_ - 1);
}

std::optional<Location> DirHistory::Forward() {
  return Want(position_ + 1);
}

std::optional<Location> DirHistory::Go(int index, bool append) {
  std::optional<Location> place = Want(index);
  if (append) wanted_ = -1;
  return place;
}
