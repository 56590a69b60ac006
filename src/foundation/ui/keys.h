// Keys and mouse buttons as the commands and settings know them; keys by their virtual-key codes.
#pragma once

#include <QKeyEvent>

#include "foundation/controls/key_state.h"

int VirtualKey(const QKeyEvent& event);  // 0 for keys without a code
// AltGr is neither Ctrl nor Alt.
Modifiers HeldKeys(Qt::KeyboardModifiers modifiers);
MouseButton ButtonOf(const QMouseEvent& event);
