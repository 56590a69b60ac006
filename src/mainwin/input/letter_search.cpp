#include "mainwin/input/letter_search.h"

#include "platform/unicode.h"

namespace {

constexpr std::int64_t kPause = 1000;

std::u32string Folded(std::string_view text) {
  std::u32string folded;
  for (std::size_t at = 0; at < text.size();) folded += FoldCase(NextCharacter(text, at));
  return folded;
}

// Characters that paths cannot hold are kept as others; users type the character itself.
char32_t Typed(char32_t character) {
  return character > 0xF000 && character < 0xF080 ? character - 0xF000 : character;
}

bool BeginsWith(std::string_view name, const std::u32string& beginning) {
  std::size_t at = 0;
  for (const char32_t wanted : beginning)
    if (at >= name.size() || FoldCase(Typed(NextCharacter(name, at))) != wanted) return false;
  return true;
}

bool Find(PanelState& panel, std::string_view text, int start) {
  const std::u32string beginning = Folded(text);
  const int count = panel.List().Count();
  for (int i = 0; i < count; ++i) {
    const int row = (start + i) % count;
    if (!BeginsWith(panel.List()[row].LastPart(), beginning)) continue;
    panel.rows.SetCursor(row);
    panel.lastCursor = row;
    return true;
  }
  return false;
}

}  // namespace

void LetterSearch::Type(PanelState& panel, std::string_view typed, std::int64_t now) {
  if (now - last_ > kPause) text_.clear();
  last_ = now;
  const int start = panel.rows.Cursor() + (text_.empty() ? 1 : 0);
  if (Find(panel, text_ + std::string(typed), start)) {
    text_ += typed;
  } else if (Folded(text_).ends_with(Folded(typed))) {
    Find(panel, text_, start + 1);
  }
}
