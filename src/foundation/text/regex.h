// Regular expressions over UTF-8 texts. Letters, digits, case and word ends are those of all languages.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>

struct RegexHit {
  std::size_t at = 0, length = 0;
};

// Where a text is only a piece of a line: "^" and "$" don't match there.
struct LineCut {
  bool front = false, back = false;
};

class Regex {
 public:
  Regex() = default;  // matches nothing
  Regex(std::string_view expression, bool caseSensitive, bool wholeWords = false);
  bool Valid() const { return code_ != nullptr; }

  // The first match that begins at or behind `from`, which lies between two characters. An expression that
  // takes too long has no match.
  std::optional<RegexHit> Find(std::string_view text, std::size_t from = 0, LineCut cut = {}) const;

  // The same search for those who replace: groups[0] is the match, a group that took no part is empty.
  using Groups = std::array<RegexHit, 10>;
  enum class Outcome { Match, NoMatch, GaveUp };
  Outcome FindGroups(std::string_view text, std::size_t from, Groups& groups) const;

  std::size_t FaultAt() const { return faultAt_; }  // of an expression that is not valid: the byte's position

 private:
  std::size_t faultAt_ = 0;
  std::shared_ptr<void> code_;  // never changes once made, so any number of threads may use it
};
