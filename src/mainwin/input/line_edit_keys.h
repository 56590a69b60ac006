// Keys that edit a line by words or by parts of a path. Texts are UTF-16 and positions count its units, as in
// QLineEdit.
#pragma once

#include <string>
#include <string_view>

struct LineEdited {
  std::u16string text;
  int caret = 0;
  bool operator==(const LineEdited&) const = default;
};
// Deletes the word before the caret, or with `forward` the one at it, and a blank after it.
LineEdited DeleteWord(std::u16string_view text, int caret, bool forward);

struct LineSelection {
  int start = 0, end = 0;
  bool operator==(const LineSelection&) const = default;
};
// Moves the caret to the next part of a path; with `extend` the selection grows to there.
LineSelection MoveByPathPart(std::u16string_view path, LineSelection selection, bool right, bool extend);
