// Finds text in the contents of a viewer. Runs in a worker.
#pragma once

#include "foundation/text/text_pattern.h"
#include "foundation/work/progress.h"
#include "viewer/contents.h"
#include "viewer/search_state.h"
#include "viewer/text_format.h"

namespace viewer {

TextPattern MakePattern(const SearchRequest& request, const TextFormat& format);

struct SearchResult {
  enum End { Found, NotFound, Stopped, ReadError } end;
  Range match = {};
};
// The first match that begins at `from` or behind it; backwards the last that begins there or before. Its
// position is the overall percentage of `progress`.
SearchResult Search(const Source& source, const TextFormat& format, const SearchRequest& request,
                    Position from, Progress& progress);

}  // namespace viewer
