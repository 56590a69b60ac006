// Finding an entry by typing the beginning of its name. Works on the panel alone; the popup
// (panels/ui/quick_search_popup.h) only passes keys on.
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
  void SetText(std::string text) { text_ = std::move(text); }  // edited; searches nothing

  // Takes a typed text at this place (bytes) when some entry matches then. The last character typed once more
  // goes to the next entry and is not taken.
  bool Type(std::string_view typed, std::size_t at);
  bool Next();
  bool Previous();

 private:
  bool Find(std::string_view text, int start, bool forward);

  PanelState& panel_;
  std::string text_;
  int match_ = -1;
};
