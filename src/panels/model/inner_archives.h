// An archive that lies in another one is shown from a copy in a work folder. The user shall see nothing of
// that folder, and nothing that lasts may name it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "panels/model/location.h"

// The place that another one was taken out of, and the entry that it is there.
struct PlaceOrigin {
  Location place;
  std::string name;
};

// Any thread may ask. The archives' own kind of place keeps the table.
void NoteInnerArchive(const std::string& copy, const PlaceOrigin& origin);
void ForgetInnerArchive(const std::string& copy);
std::optional<PlaceOrigin> OriginOfArchive(std::string_view copy);  // none: it lies in no other one

// The place in the outermost archive that leads to this one; any other place is itself.
Location OutermostPlace(Location place);
// As the user sees and types it: c:\a.tgz\a.tar for the copy of a.tar. No file can be opened by it.
std::string PathThroughArchives(const Location& place);
// The way back: where such a path leads in the archive of `from` or in one that holds it. None: elsewhere.
std::optional<Location> PlaceThroughArchives(const Location& from, std::string_view path);
