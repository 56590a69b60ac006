#include "foundation/text/text_direction.h"

#include <algorithm>

#include "platform/ascii.h"
#include "platform/unicode.h"

namespace {

constexpr std::string_view kLeftToRight = "\u200E", kRightToLeft = "\u200F", kBeginLeftToRight = "\u2066",
                           kEndOfDirection = "\u2069";

bool RunsFromRightToLeft(char32_t c) {
  constexpr struct {
    char32_t first, last;
  } kScripts[] = {
      {0x0590, 0x08FF}, {0xFB1D, 0xFDFF}, {0xFE70, 0xFEFC}, {0x10800, 0x10FFF}, {0x1E800, 0x1EFFF}};
  for (const auto& script : kScripts)
    if (c >= script.first && c <= script.last) return true;
  return false;
}

// Decided by the last letter: digits and signs take the direction of what stands before them.
bool EndsFromRightToLeft(std::string_view text) {
  bool result = false;
  for (std::size_t at = 0; at < text.size();) {
    const char32_t c = NextCharacter(text, at);
    if (RunsFromRightToLeft(c))
      result = true;
    else if (IsWordCharacter(c) && c != '_' && !(c < 0x80 && IsDigit(static_cast<char>(c))))
      result = false;
  }
  return result;
}

}  // namespace

std::string PathInOrder(std::string path) {
  std::string marked;
  bool needed = false;
  for (std::size_t at = 0; at < path.size();) {
    const std::size_t end = std::min(path.find_first_of("\\/", at), path.size() - 1) + 1;
    const std::string_view part = std::string_view(path).substr(at, end - at);
    needed |= EndsFromRightToLeft(part);
    marked.append(part).append(kLeftToRight);
    at = end;
  }
  if (!needed) return path;
  return std::string(kBeginLeftToRight).append(marked).append(kEndOfDirection);
}

std::string CutMark(std::string_view beginning) {
  return std::string("..").append(EndsFromRightToLeft(beginning) ? kRightToLeft : "");
}
