// The text of an edit line that may hold names. Callers give and get the program's own spelling
// (platform/paths.h). The user sees each mapped character as the real one, or as a look-alike where the real
// one would be a wildcard or a separator. U+FFFD stands for what is invisible and could deceive, such as
// marks of direction. Characters that the user did not change come back in their old spelling, typed ones as
// typed.
#pragma once

#include <map>
#include <string>
#include <string_view>

class LineSpelling {
 public:
  explicit LineSpelling(std::string_view spelled = {});
  void Edited(std::string_view shown);  // after each change of the line
  std::string Shown() const;            // differs from the line's text when something invisible was pasted
  std::string Spelled() const;

 private:
  char32_t SpellingOfInserted(char32_t shown) const;

  std::u32string spelled_, shown_;                    // character for character
  std::u32string given_, givenShown_;                 // the same at the start
  std::map<std::u32string, std::u32string> earlier_;  // spellings by shown text, for undo and redo
};
