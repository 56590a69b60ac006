// Keys, mouse buttons and modifiers that are held down now. Application::notify feeds it; only the GUI thread
// uses it. Commands do not ask it, since the user may have let go meanwhile: they get the modifiers that were
// held when they were called.
#pragma once

#include <bitset>

#include "foundation/work/messages.h"

enum class MouseButton { Left = 1, Right = 2, Middle = 4 };

class KeyState {
 public:
  // `key` is a virtual-key code (27 is Esc, 112 is F1), `held` what the event says about modifiers; on some
  // systems that is the state before the event. The right Alt key of many keyboards (AltGr, 165) is neither
  // Ctrl nor Alt.
  void KeyDown(int key, Modifiers held);
  void KeyUp(int key, Modifiers held, bool autoRepeat);
  void ButtonDown(MouseButton button, Modifiers held);
  void ButtonUp(MouseButton button, Modifiers held);
  void Clear();  // when the program loses the focus: the releases then never arrive

  bool Holds(int key) const { return key >= 0 && key < kKeys && keys_[key]; }
  bool Holds(MouseButton button) const { return buttons_ & static_cast<int>(button); }
  bool HoldsCursorKey() const;  // a drop-down box is only looked through meanwhile
  Modifiers Held() const { return modifiers_; }

 private:
  static constexpr int kKeys = 256;
  void Note(int key, bool down, Modifiers held);
  std::bitset<kKeys> keys_;
  int buttons_ = 0;
  Modifiers modifiers_;
};

KeyState& Keys();
