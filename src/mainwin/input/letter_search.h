// Moves the cursor to the entry whose name begins with the letters that the user types. QuickSearch (panels/)
// does the same with a window that shows them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

class LetterSearch {
 public:
  // `now`: milliseconds. After a second without a letter the next one begins a new name. The same letter
  // typed again goes to the next name that begins with it.
  void Type(PanelState& panel, std::string_view typed, std::int64_t now);
  void Forget() { text_.clear(); }

 private:
  std::string text_;
  std::int64_t last_ = 0;
};
