#include "foundation/text/wrap_lines.h"

std::string WrapLines(std::string_view text, int width) {
  std::string wrapped(text);
  int count = 0, behindBlank = 0;  // characters of this line, and those after its last blank
  std::size_t blank = wrapped.npos;
  for (std::size_t i = 0; i < wrapped.size(); ++i) {
    const char c = wrapped[i];
    if ((c & 0xC0) == 0x80) continue;  // inside of a character
    if (count > width && blank != wrapped.npos) {
      wrapped[blank] = '\r';
      count = behindBlank;
      blank = wrapped.npos;
    }
    if (c == '\r' || c == '\n') {
      count = 0;
      blank = wrapped.npos;
      continue;
    }
    ++count;
    ++behindBlank;
    if (c != ' ') continue;
    blank = i;
    behindBlank = 0;
  }
  return wrapped;
}
