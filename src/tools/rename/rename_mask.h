// The language of rename masks, such as "[N]-[C:3].[E]". It works on names as the host spells them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/dos_time.h"

namespace tools {

struct Counter {
  std::int64_t start = 1;
  std::string letters = {};  // in place of `start`: counts with letters
  int step = 1, width = 1;

  // From the texts in the window's fields. What is no number counts as 1.
  static Counter FromFields(std::string_view start, std::string_view step, int width);
  std::string Text(int index) const;
};

class RenameMask {
 public:
  RenameMask(std::string_view mask, const Counter& counter);
  bool Valid() const { return valid_; }

  // `path` has "/" between its levels, `index` counts the rows from 0. std::nullopt: the mask needs a date
  // and the entry has none, or its counter is wider than any name.
  std::optional<std::string> Apply(std::string_view path, DosTime date, int index) const;

 private:
  enum class Case { Keep, Upper, Lower, Words };
  struct Range {
    int start = 1;
    std::optional<int> end = {}, count = {};  // neither: to the end
    bool fromEnd = false;
  };
  struct Step {
    char placeholder = 0;  // the letter in the brackets; 0: plain text; '/': the whole path
    std::string text = {};
    Case casing = Case::Keep;
    Range range = {};
    Counter counter = {};
  };

  bool ReadOutside(std::string_view& mask, bool& inside);
  bool ReadInside(std::string_view& mask, bool& inside, const Counter& counter);
  static std::optional<Range> ReadRange(std::string_view& mask);
  static std::string Select(std::string_view text, const Range& range);
  static std::optional<std::string> TextOf(const Step& step, std::string_view path, DosTime date, int index);

  std::vector<Step> steps_;
  Case casing_ = Case::Keep;  // only while the constructor reads the mask: [U] holds for what follows
  bool valid_ = true;
};

// All in lower case but the first letter of each word. `before` is the character in front of the text.
std::string CapitalisedWords(std::string_view text, char before = ' ');

}  // namespace tools
