// An event that several parts listen to. They hear of it in the order in which they were added.
#pragma once

#include <functional>
#include <utility>
#include <vector>

class Listeners {
 public:
  void Add(std::function<void()> listener) { listeners_.push_back(std::move(listener)); }
  void Clear() { listeners_.clear(); }
  void Notify() const {
    for (const auto& listener : listeners_) listener();
  }

 private:
  std::vector<std::function<void()>> listeners_;
};
