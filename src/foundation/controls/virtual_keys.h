// Virtual-key codes: how key tables and settings name a key. Letters and digits are their ASCII capitals.
#pragma once

namespace vk {

enum Key : int {
  kBackspace = 8,
  kTab = 9,
  kEnter = 13,
  kEsc = 27,
  kSpace = 32,
  kPageUp,
  kPageDown,
  kEnd,
  kHome,
  kArrowLeft,
  kArrowUp,
  kArrowRight,
  kArrowDown,
  kInsert = 45,
  kDelete = 46,
  kMenuKey = 93,
  kTimes = 106,  // on the keypad, as the next ones
  kPlus = 107,
  kMinus = 109,
  kDivide = 111,
  kF1 = 112,
  kF2,
  kF3,
  kF4,
  kF5,
  kF6,
  kF7,
  kF8,
  kF9,
  kF10,
  kF11,
  kF12,
  kBack = 166,  // keys of the keyboard's upper edge
  kForward,
  kRefresh,
  kStop,
  kFavorites = 171,
  kDot = 190,
  kBackslash = 220,
  kBesideShift = 226,  // "<" on many keyboards
};

}  // namespace vk
