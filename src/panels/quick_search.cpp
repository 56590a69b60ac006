#include "panels/quick_search.h"

#include <algorithm>

#include "foundation/text/mask_list.h"
#include "foundation/text/short_text.h"
#include "platform/unicode.h"

namespace {

constexpr int kRowsBelow = 4;  // a match that has to be scrolled to stands so far above the bottom

// "ab.c" finds what "ab*.c*" names.
std::string MaskFor(std::string_view text) {
  return ReplaceChar(text, '.', "*.") + "*";
}

// Most names are told apart by their first characters. The mask, for which the whole name is folded, decides
// only behind a dot or a wildcard.
class NameMatcher {
 public:
  explicit NameMatcher(std::string_view text) : mask_(MaskFor(text)) {
    for (std::size_t at = 0; at < text.size();) {
      const char32_t character = NextCharacter(text, at);
      if (character == '.' || character == '*' || character == '?') return;
      beginning_ += FoldCase(character);
    }
    beginningIsAll_ = true;
  }
  bool Matches(std::string_view name) const {
    std::size_t at = 0;
    for (const char32_t wanted : beginning_) {
      if (at >= name.size()) return false;
      const char32_t character = NextCharacter(name, at);
      if (IsMapped(character)) return MatchesMask(name);
      // An accented letter may be spelled as two characters.
      if (FoldCase(character) != wanted) return wanted >= 0x80 && MatchesMask(name);
    }
    return beginningIsAll_ || MatchesMask(name);
  }

 private:
  // Stands for a character that paths cannot hold; users type the character itself.
  static bool IsMapped(char32_t character) { return character >= 0xF000 && character <= 0xF0FF; }
  bool MatchesMask(std::string_view name) const { return mask_.Matches(FoldedName(name)); }

  Mask mask_;
  std::u32string beginning_;
  bool beginningIsAll_ = false;
};

std::string_view LastCharacter(std::string_view text) {
  return text.empty() ? text : text.substr(FirstCharacters(text, CharacterCount(text) - 1).size());
}

}  // namespace

// The list may be another one by now, or in another order.
QuickSearch::~QuickSearch() {
  for (int row = 0; row < panel_.List().Count(); ++row)
    if (panel_.List()[row].Marks & mark::kQuickSearch) panel_.SetMark(row, mark::kQuickSearch, false);
}

bool QuickSearch::Find(std::string_view text, int start, bool forward) {
  const tfilecollection& list = panel_.List();
  const int count = list.Count(), step = forward ? 1 : -1;
  if (count == 0) return false;
  const NameMatcher matcher(text);
  int row = start >= count ? 0 : start < 0 ? count - 1 : start;
  int left = count;
  while (left > 0 && !matcher.Matches(list[row].LastPart())) {
    row = (row + step + count) % count;
    --left;
  }
  if (left == 0) return false;

  if (match_ != row && panel_.IsValidPanelItem(match_)) panel_.SetMark(match_, mark::kQuickSearch, false);
  panel_.SetMark(row, mark::kQuickSearch, true);
  match_ = row;
  ListState& rows = panel_.rows;
  const int page = rows.RowsPerColumn() - kRowsBelow;
  if (rows.Columns() == 1 && row - rows.Top() > page) rows.SetTop(std::max(0, row - page));
  rows.SetCursor(row);
  panel_.lastCursor = row;
  return true;
}

bool QuickSearch::Type(std::string_view typed, std::size_t at) {
  const int cursor = panel_.rows.Cursor();
  std::string longer = text_;
  longer.insert(std::min(at, longer.size()), typed);
  if (Find(longer, cursor, true)) {
    text_ = std::move(longer);
    return true;
  }
  if (!text_.empty() && FoldCase(LastCharacter(text_)) == FoldCase(typed)) Find(text_, cursor + 1, true);
  return false;
}

bool QuickSearch::Next() {
  return Find(text_, panel_.rows.Cursor() + 1, true);
}

bool QuickSearch::Previous() {
  return Find(text_, panel_.rows.Cursor() - 1, false);
}
