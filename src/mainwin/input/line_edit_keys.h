// Keys that edit by words or by parts of a path. Texts and positions are those of the toolkit (UTF-16).
#pragma once

#include <string>
#include <string_view>

struct LineEdited {
  std::u16string text;
  int caret = 0;
  bool operator==(const LineEdited&) const = default;
};
// The word before the caret, or with `forward` the one at it, goes together with a blank behind it.
LineEdited DeleteWord(std::u16string_view text, int caret, bool forward);

struct LineSelection {
  int start = 0, end = 0;
  bool operator==(const LineSelection&) const = default;
};
// From one part of a path to the next; `extend` keeps the other end of the selection.
LineSelection MoveByPathPart(std::u16string_view path, LineSelection selection, bool right, bool extend);
