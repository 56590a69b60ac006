#include "panels/inner_archives.h"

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
