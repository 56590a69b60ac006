#include "panels/inner_archives.h"

#include "foundation/text/path_text.h"
#include "panels/place_provider.h"

namespace {

std::optional<PlaceOrigin> OriginOfArchive(const Location& place) {
  if (!place.IsArchive()) return std::nullopt;
  return ProviderOf(PlaceKind::Archive)->OriginOf(InArchive(place.ArchiveFile(), {}));
}

}  // namespace

Location OutermostPlace(Location place) {
  while (const auto origin = OriginOfArchive(place)) place = origin->place;
  return place;
}

std::string PathThroughArchives(const Location& place) {
  const auto origin = OriginOfArchive(place);
  if (!origin) return place.path;
  return PathThroughArchives(InArchive(origin->place.ArchiveFile(), origin->name)) +
         place.path.substr(place.archiveLength);
}

std::optional<Location> PlaceThroughArchives(const Location& from, std::string_view path) {
  if (!from.IsArchive()) return std::nullopt;
  const std::string top = PathThroughArchives(InArchive(from.ArchiveFile(), {}));
  if (AddBackslash(path).starts_with(top))
    return InArchive(from.ArchiveFile(), path.substr(std::min(path.size(), top.size())), from.archiveType);
  const auto origin = OriginOfArchive(from);
  return origin ? PlaceThroughArchives(origin->place, path) : std::nullopt;
}
