// A display line as the characters that show it. Painting, the mouse and printing all go by these.
#pragma once

#include <span>
#include <vector>

#include "viewer/formats/html_text.h"
#include "viewer/line_layout.h"

namespace viewer {

enum class RunKind { Normal, Selected, Link };  // a match of the search looks like a selection

struct Character {
  char32_t shown;
  Position at;
  int length;  // 0 for the offset and the digits of a hex line, which stand for no byte of their own
  RunKind kind = RunKind::Normal;
};

// Ranges of the contents that are painted in another colour.
struct Marks {
  Range selection = {}, match = {};
  std::span<const Link> links = {};
};

std::vector<Character> CharactersOf(const Line& line, const TextFormat& format, const Marks& marks = {});

// Selected bytes as text for the clipboard.
std::string CopiedText(std::string_view bytes, const TextFormat& format);

}  // namespace viewer
