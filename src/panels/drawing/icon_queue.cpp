#include "panels/drawing/icon_queue.h"

#include "foundation/text/short_text.h"

#include <algorithm>
#include <utility>

void IconQueue::Request(IconRequest request) {
  const std::lock_guard lock(mutex_);
  Requests& side = sides_[request.side];
  const auto same = [&](const IconRequest& other) { return other.path == request.path; };
  if (std::ranges::any_of(side.requests, same)) return;
  side.requests.push_back(std::move(request));
  changed_.notify_all();
}

void IconQueue::ShowRows(Side side, std::uint32_t listing, int first, int last) {
  const std::lock_guard lock(mutex_);
  Requests& shown = sides_[side];
  if (shown.listing != listing) shown.requests.clear();
  shown.listing = listing;
  shown.first = first;
  shown.last = last;
}

std::optional<IconRequest> IconQueue::TakeFrom(Requests& side) {
  while (!side.requests.empty()) {
    IconRequest request = std::move(side.requests.front());
    side.requests.pop_front();
    if (request.listing == side.listing && request.row >= side.first - 1 && request.row <= side.last + 1)
      return request;
  }
  return std::nullopt;
}

std::optional<IconRequest> IconQueue::Take(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  std::optional<IconRequest> request;
  const auto found = [&] {
    for (int tries = 0; paused_ == 0 && !request && tries < 2; ++tries) {
      turn_ = 1 - turn_;
      request = TakeFrom(sides_[turn_]);
    }
    return request.has_value();
  };
  changed_.wait(lock, stop, found);
  return stop.stop_requested() ? std::nullopt : std::move(request);
}

IconQueue& PanelIconQueue() {
  static auto* queue = new IconQueue;  // a worker that hangs in the system may outlive main()
  return *queue;
}

IconPause::IconPause(IconQueue& queue) : queue_(queue) {
  const std::lock_guard lock(queue_.mutex_);
  ++queue_.paused_;
}

IconPause::~IconPause() {
  const std::lock_guard lock(queue_.mutex_);
  --queue_.paused_;
  queue_.changed_.notify_all();
}

std::string DesktopEntryIcon(std::string_view contents) {
  bool inEntry = false;
  for (std::string_view line : Split(contents, '\n')) {
    if (line.starts_with('[')) inEntry = line.starts_with("[Desktop Entry]");
    const std::size_t equals = line.find('=');
    if (!inEntry || equals == std::string_view::npos) continue;
    if (TrimRightSpaces(line.substr(0, equals)) != "Icon") continue;
    line.remove_prefix(equals + 1);
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    return std::string(line.substr(0, line.find_last_not_of(" \t\r") + 1));
  }
  return "";
}
