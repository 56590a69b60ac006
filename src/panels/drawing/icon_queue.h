// Requests for icons that must be read from single files. Panels add them while they paint; the worker in
// panels/ui/icon_loader.h takes them, from both sides in turn. Any thread may call.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

#include "panels/model/side.h"

struct IconRequest {
  Side side = kRight;
  std::uint32_t listing = 0;  // PanelState::listNumber
  int row = 0;
  std::string path;
};

class IconQueue {
 public:
  void Request(IconRequest request);  // a path that waits already is not added again
  // The window says what it shows. Requests for other listings and for rows further away are dropped.
  void ShowRows(Side side, std::uint32_t listing, int first, int last);
  // Waits for a request. std::nullopt: `stop` was requested.
  std::optional<IconRequest> Take(std::stop_token stop);

 private:
  friend class IconPause;
  struct Requests {
    std::deque<IconRequest> requests;
    std::uint32_t listing = 0;
    int first = 0, last = -1;
  };
  std::optional<IconRequest> TakeFrom(Requests& side);

  std::mutex mutex_;
  std::condition_variable_any changed_;
  Requests sides_[2];
  int turn_ = 0, paused_ = 0;
};

IconQueue& PanelIconQueue();

// While one exists, the worker takes no request. It leaves the disk to a folder that is being read.
class IconPause {
 public:
  explicit IconPause(IconQueue& queue = PanelIconQueue());
  ~IconPause();
  IconPause(const IconPause&) = delete;

 private:
  IconQueue& queue_;
};

// The value of "Icon" in the contents of a desktop entry: the name of a theme icon or a host path.
std::string DesktopEntryIcon(std::string_view contents);
