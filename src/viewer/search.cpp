#include "viewer/search.h"

#include <algorithm>

#include "viewer/line_layout.h"

namespace viewer {
namespace {

bool BeginsCharacter(const Source& source, const TextFormat& format, Position at) {
  Contents contents(source);
  LineLayout layout(contents, format);
  const Line line = layout.LineAt(layout.LineStartOf(at));
  Position walked = line.start;
  while (walked < std::min(at, line.End()))
    walked += DecodeAt(line.bytes, walked - line.start, format).length;
  return walked <= at;
}

}  // namespace

TextPattern MakePattern(const SearchRequest& request, const TextFormat& format) {
  return TextPattern(request.text, {.caseSensitive = request.caseSensitive,
                                    .wholeWords = request.wholeWords,
                                    .hex = request.hex,
                                    .utf16 = format.IsUtf16(),
                                    .regex = request.regex,
                                    .codePage = format.codePage});
}

SearchResult Search(const Source& source, const TextFormat& format, const SearchRequest& request,
                    Position from, Progress& progress) {
  const TextPattern pattern = MakePattern(request, format);
  SourceReader reader(source);
  const auto read = [&](std::uint64_t at, char* to, std::size_t count) {
    progress.Overall(static_cast<int>(std::min(100.0, 100.0 * at / (reader.Size() + 1))));
    return reader.Read(at, to, count);
  };
  const auto stop = [&] { return !progress.GoOn() || reader.Error(); };
  ContentSearch search;
  while (from >= 0 && !stop()) {
    const auto hit = request.backwards ? search.FindBack(pattern, read, reader.Size(), from, stop)
                                       : search.Find(pattern, read, from, stop);
    if (!hit) break;
    const auto at = static_cast<Position>(hit->at);
    if (!format.IsDoubleByte() || request.regex || BeginsCharacter(source, format, at))
      return {SearchResult::Found, {at, at + static_cast<Position>(hit->length)}};
    from = request.backwards ? at - 1 : at + 1;
  }
  return {reader.Error() ? SearchResult::ReadError : stop() ? SearchResult::Stopped : SearchResult::NotFound};
}

}  // namespace viewer
