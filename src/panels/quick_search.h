// Moves the cursor to the entry whose name begins with what the user types, and marks it. The small window
// for it is panels/ui/quick_search_popup.h.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

class QuickSearch {
 public:
  explicit QuickSearch(PanelState& panel) : panel_(panel) {}
  ~QuickSearch();  // takes the mark off the entry found
  QuickSearch(const QuickSearch&) = delete;

  const std::string& Text() const { return text_; }
  void SetText(std::string text) { text_ = std::move(text); }  // after Backspace: the cursor stays

  // Inserts the typed text at the byte `at` and goes to an entry that matches. Without one the text stays as
  // it was (false), but the last character typed once more goes to the next match.
  bool Type(std::string_view typed, std::size_t at);
  bool Next();  // match; false: there is no other
  bool Previous();

 private:
  bool Find(std::string_view text, int start, bool forward);

  PanelState& panel_;
  std::string text_;
  int match_ = -1;
};
