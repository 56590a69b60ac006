#include "panels/model/inner_archives.h"

#include "foundation/text/path_text.h"

#include <map>
#include <mutex>

namespace {

std::mutex mutex;
std::map<std::string, PlaceOrigin, std::less<>> origins;  // by the copy's path

}  // namespace

void NoteInnerArchive(const std::string& copy, const PlaceOrigin& origin) {
  const std::lock_guard lock(mutex);
  origins.insert_or_assign(copy, origin);
}

void ForgetInnerArchive(const std::string& copy) {
  const std::lock_guard lock(mutex);
  origins.erase(copy);
}

std::optional<PlaceOrigin> OriginOfArchive(std::string_view copy) {
  const std::lock_guard lock(mutex);
  const auto found = origins.find(copy);
  return found == origins.end() ? std::nullopt : std::optional(found->second);
}

Location OutermostPlace(Location place) {
  while (const auto origin = OriginOfArchive(place.ArchiveFile())) place = origin->place;
  return place;
}

std::string PathThroughArchives(const Location& place) {
  const auto origin = OriginOfArchive(place.ArchiveFile());
  if (!origin) return place.path;
  return PathThroughArchives(InArchive(origin->place.ArchiveFile(), origin->name)) +
         place.path.substr(place.archiveLength);
}

std::optional<Location> PlaceThroughArchives(const Location& from, std::string_view path) {
  if (!from.IsArchive()) return std::nullopt;
  const std::string top = PathThroughArchives(InArchive(from.ArchiveFile(), {}));
  if (AddBackslash(path).starts_with(top))
    return InArchive(from.ArchiveFile(), path.substr(std::min(path.size(), top.size())), from.archiveType);
  const auto origin = OriginOfArchive(from.ArchiveFile());
  return origin ? PlaceThroughArchives(origin->place, path) : std::nullopt;
}
