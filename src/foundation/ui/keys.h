// Keys and mouse buttons as the commands and settings know them; keys by their virtual-key codes.
#pragma once

#include <QKeyEvent>

#include "foundation/controls/key_state.h"

int VirtualKey(const QKeyEvent& event);  // 0 for keys without a code
// The character of a key as the layout has it, a small letter. With Ctrl or Alt held the text of an event may
// be a control character, and its key the Latin one of another layout.
QString CharacterOfKey(const QKeyEvent& event);
// The Latin letter that stands on a key beside one of another script; 0 for all other keys.
int LatinLetter(const QKeyEvent& event);
// AltGr is neither Ctrl nor Alt.
Modifiers HeldKeys(Qt::KeyboardModifiers modifiers);
MouseButton ButtonOf(const QMouseEvent& event);
