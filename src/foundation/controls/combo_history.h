// What was typed into a box, newest first, kept in a section of a settings file under the keys "0" to "19".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ini_file.h"

class ComboHistory {
 public:
  static constexpr std::size_t kMost = 20;
  void Load(std::string_view section,
            const IniFile& file);  // adds to what is there; ends at the first empty key
  // One change of the file. What another window has saved since Load stays, below what is new here.
  [[nodiscard]] IoError Save(std::string_view section, IniFile file);
  void Add(std::string_view text);  // to the top, without final blanks; moves an equal entry there
  const std::vector<std::string>& Entries() const { return entries_; }
  void Clear() { entries_.clear(); }  // Save still knows what was loaded

 private:
  std::vector<std::string> entries_, loaded_;
};
