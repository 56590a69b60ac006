// Going to an entry by typing the beginning of its name, without a search window.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

class LetterSearch {
 public:
  // `now` in milliseconds: after a second without a letter a new name begins. The same letter again steps
  // through the names that begin with it.
  void Type(PanelState& panel, std::string_view typed, std::int64_t now);
  void Forget() { text_.clear(); }

 private:
  std::string text_;
  std::int64_t last_ = 0;
};
