#include "foundation/controls/line_spelling.h"

#include <algorithm>

#include "foundation/text/characters.h"
#include "platform/invisible.h"

namespace {

constexpr char32_t kFirstMapped = 0xF000, kLastMapped = 0xF0FF;
constexpr char32_t kHidden = 0xFFFD;  // in place of what nobody could see

// The character that the user sees in place of a mapped one. The look-alikes were chosen among those that the
// usual fonts have.
char32_t ShownFor(char32_t spelled) {
  if (spelled <= kFirstMapped || spelled > kLastMapped) return spelled;
  const char32_t byte = spelled - kFirstMapped;
  switch (byte) {
    case '?':
      return U'\u0294';  // glottal stop
    case '*':
      return U'\u2217';  // asterisk operator
    case '\\':
      return U'\u2216';  // set minus
    case '\n':
      return U'\u00B6';  // pilcrow
    default:
      return byte >= ' ' && byte <= '~' ? byte : kHidden;
  }
}

std::u32string ShownText(const std::u32string& spelled) {
  std::u32string shown;
  for (const char32_t character : spelled) {
    const char32_t before = shown.empty() ? 0 : shown.back();
    shown += DeceivesInName(character, before) ? kHidden : ShownFor(character);
  }
  return shown;
}

}  // namespace

LineSpelling::LineSpelling(std::string_view spelled)
    : spelled_(CharactersOf(spelled)), shown_(ShownText(spelled_)), given_(spelled_), givenShown_(shown_) {}

// Finds the one stretch that has changed. The characters before and behind it keep their spelling.
void LineSpelling::Edited(std::string_view shown) {
  const std::u32string now = CharactersOf(shown);
  if (shown_ != spelled_) earlier_[shown_] = spelled_;
  if (const auto known = earlier_.find(now); known != earlier_.end()) {
    spelled_ = known->second;
  } else {
    const std::size_t most = std::min(now.size(), shown_.size());
    std::size_t before = 0, behind = 0;
    while (before < most && now[before] == shown_[before]) ++before;
    while (before + behind < most && now[now.size() - 1 - behind] == shown_[shown_.size() - 1 - behind])
      ++behind;
    std::u32string inserted = now.substr(before, now.size() - before - behind);
    for (char32_t& character : inserted) character = SpellingOfInserted(character);
    spelled_.replace(before, shown_.size() - before - behind, inserted);
  }
  shown_ = ShownText(spelled_);
}

// The user may have cut a look-alike and pasted it: then it still stands for its character.
char32_t LineSpelling::SpellingOfInserted(char32_t shown) const {
  if (shown <= '~') return shown;
  const std::size_t same = givenShown_.find(shown);
  return same == givenShown_.npos ? shown : given_[same];
}

std::string LineSpelling::Shown() const {
  return BytesOf(shown_);
}

std::string LineSpelling::Spelled() const {
  return BytesOf(spelled_);
}
