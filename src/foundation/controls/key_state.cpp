#include "foundation/controls/key_state.h"

#include "foundation/controls/virtual_keys.h"

namespace {
enum ModifierKey { kShift = 16, kCtrl = 17, kAlt = 18, kAltGr = 165 };
}

void KeyState::Note(int key, bool down, Modifiers held) {
  if (key >= 0 && key < kKeys) keys_[key] = down;
  if (key == kShift) held.shift = down;
  if (key == kCtrl) held.ctrl = down;
  if (key == kAlt) held.alt = down;
  if (keys_[kAltGr]) held.ctrl = held.alt = false;
  modifiers_ = held;
}

void KeyState::KeyDown(int key, Modifiers held) {
  Note(key, true, held);
}

void KeyState::KeyUp(int key, Modifiers held, bool autoRepeat) {
  if (!autoRepeat) Note(key, false, held);
}

void KeyState::ButtonDown(MouseButton button, Modifiers held) {
  buttons_ |= static_cast<int>(button);
  modifiers_ = held;
}

void KeyState::ButtonUp(MouseButton button, Modifiers held) {
  buttons_ &= ~static_cast<int>(button);
  modifiers_ = held;
}

void KeyState::Clear() {
  *this = KeyState();
}

KeyState& Keys() {
  static KeyState keys;
  return keys;
}

bool KeyState::HoldsCursorKey() const {
  for (int key = vk::kPageUp; key <= vk::kArrowDown; ++key)
    if (Holds(key)) return true;
  return false;
}
