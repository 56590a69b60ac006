// The listings that a connection has read, as the server sent them. Any thread may call. Whoever changes a
// folder drops its listing before the change: a command may take effect although its reply never comes.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

namespace remote {

using RawListing = std::shared_ptr<const std::string>;

class ListingCache {
 public:
  RawListing Find(std::string_view directory) const;  // by its exact bytes; null when there is none
  void Add(std::string_view directory, RawListing listing);
  // These ignore case, as some servers do.
  void Drop(std::string_view directory);
  void DropTree(std::string_view directory);
  void Clear();

 private:
  struct Cached {
    std::string directory;
    RawListing listing;
  };
  mutable std::mutex mutex_;
  std::unordered_map<std::string, Cached> byFoldedName_;
};

}  // namespace remote
