// The text of an edit line that may hold names. Callers give and get the program's own spelling
// (platform/paths.h); the user sees each mapped character as the real one, or as a look-alike where the real
// one would be a mask or a separator. What the user did not touch comes back as it was, what was typed as
// typed.
#pragma once

#include <map>
#include <string>
#include <string_view>

class LineSpelling {
 public:
  explicit LineSpelling(std::string_view spelled = {});
  void Edited(std::string_view shown);  // after each change of the line
  std::string Shown() const;
  std::string Spelled() const;

 private:
  char32_t SpellingOfInserted(char32_t shown) const;

  std::u32string shown_, spelled_;                    // character for character
  std::u32string given_;                              // the spelling at the start
  std::map<std::u32string, std::u32string> earlier_;  // spellings by shown text, for undo and redo
};
