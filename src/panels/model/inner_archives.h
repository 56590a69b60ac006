// Archives inside of archives. The panel shows such an archive from a copy in a work folder. These functions
// put the path that the user knows in place of the copy's: for the eye, and for all that outlives the copy,
// such as history and hotlist.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "panels/model/location.h"

// The archive from which an inner one was unpacked, and the name that the inner one has there.
struct PlaceOrigin {
  Location place;
  std::string name;
};

// The table of copies, kept by the provider of archives. Any thread may ask.
void NoteInnerArchive(const std::string& copy, const PlaceOrigin& origin);
void ForgetInnerArchive(const std::string& copy);
std::optional<PlaceOrigin> OriginOfArchive(std::string_view copy);  // std::nullopt: it is no such copy

// For a place in an inner archive: the folder of the outermost archive in which that lies. Else `place`.
Location OutermostPlace(Location place);
// As the user sees and types it: c:\a.tgz\a.tar for the copy of a.tar. No file can be opened by it.
std::string PathThroughArchives(const Location& place);
// The place for such a path, when it leads into the archive of `from` or one around it. std::nullopt: it does
// not.
std::optional<Location> PlaceThroughArchives(const Location& from, std::string_view path);
