// Breaks contents into display lines, from any position and in constant time: there is no index of lines.
//   LineLayout layout(contents, format);
//   for (Position at = top; at < contents.Size(); at = layout.NextLineStart(at)) Paint(layout.LineAt(at));
#pragma once

#include <string>

#include "viewer/contents.h"
#include "viewer/text_format.h"

namespace viewer {

struct Line {
  Position start = 0, next = 0;
  std::string bytes = {};  // without the line break
  Position End() const { return start + std::ssize(bytes); }
};

class LineLayout {
 public:
  LineLayout(Contents& contents, const TextFormat& format) : contents_(contents), format_(format) {}

  Line LineAt(Position start);
  Position NextLineStart(Position start);
  Position PrevLineStart(Position at);      // the last line start before it
  Position LineStartOf(Position at);        // of the line that holds it
  Position Step(Position from, int lines);  // the start of the line so many further down; < 0: further up
  // The top line that puts the end of the contents into the last of so many rows.
  Position MaxTopPos(int rows);

  // What a double click selects.
  Range WordAt(Position at);

 private:
  struct Extent {
    std::size_t length, next;  // without and with the line break
  };
  std::string_view BytesOfLine(Position start);
  Extent LineExtent(std::string_view bytes) const;
  Position CharacterStart(Position at);
  std::optional<Position> BreakBefore(Position at);

  Contents& contents_;
  const TextFormat format_;
};

}  // namespace viewer
