// Regular expressions over UTF-8 texts. Letters, digits, case and word ends are those of all languages.
#pragma once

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

 private:
  std::shared_ptr<void> code_;  // never changes once made, so any number of threads may use it
};
