#include "mainwin/input/line_edit_keys.h"

#include <algorithm>

LineEdited DeleteWord(std::u16string_view text, int caret, bool forward) {
  const int length = static_cast<int>(text.size());
  int at = std::clamp(caret, 0, length);
  const bool atStart = at == 0;
  if (forward)
    while (at < length && text[at] == ' ') ++at;
  else
    while (at > 0 && text[at - 1] == ' ') --at;
  int start = at;
  while (start > 0 && text[start - 1] != ' ') --start;
  while (at < length && text[at] != ' ') ++at;
  if (at < length) ++at;
  if (start == at || (atStart && !forward)) return {std::u16string(text), caret};
  return {std::u16string(text.substr(0, start)).append(text.substr(at)), start};
}

LineSelection MoveByPathPart(std::u16string_view path, LineSelection selection, bool right, bool extend) {
  const int length = static_cast<int>(path.size());
  const auto [start, end] = selection;
  if (start < 0 || end < 0 || start > length) return selection;
  const auto next = [&](int at) {
    if (at < length) ++at;
    while (at < length && path[at - 1] != '\\') ++at;
    return at;
  };
  if (right) return extend ? LineSelection{start, next(end)} : LineSelection{next(start), next(start)};
  if (start == 0) return selection;
  int at = start - 1;
  while (at > 0 && path[at - 1] != '\\') --at;
  return {at, extend ? end : at};
}
