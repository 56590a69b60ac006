#include "remote/listing/listing_cache.h"

#include "foundation/text/path_text.h"
#include "platform/unicode.h"
#include "remote/remote_names.h"

namespace remote {
namespace {

std::string KeyOf(std::string_view directory) {
  return AddSlash(FoldCase(PathFromServer(PathToServer(directory))));
}

}  // namespace

RawListing ListingCache::Find(std::string_view directory) const {
  std::lock_guard lock(mutex_);
  const auto found = byFoldedName_.find(KeyOf(directory));
  if (found == byFoldedName_.end() || !SameRemotePath(found->second.directory, directory)) return nullptr;
  return found->second.listing;
}

void ListingCache::Add(std::string_view directory, RawListing listing) {
  if (directory.empty() || directory == ".") return;
  std::lock_guard lock(mutex_);
  byFoldedName_[KeyOf(directory)] = {std::string(directory), std::move(listing)};
}

void ListingCache::Drop(std::string_view directory) {
  std::lock_guard lock(mutex_);
  byFoldedName_.erase(KeyOf(directory));
}

void ListingCache::DropTree(std::string_view directory) {
  std::lock_guard lock(mutex_);
  std::erase_if(byFoldedName_,
                [key = KeyOf(directory)](const auto& each) { return each.first.starts_with(key); });
}

void ListingCache::Clear() {
  std::lock_guard lock(mutex_);
  byFoldedName_.clear();
}

}  // namespace remote
