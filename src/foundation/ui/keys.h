// Keys as the commands and settings know them: by their virtual-key codes.
#pragma once

#include <QKeyEvent>

#include "foundation/messages.h"

int VirtualKey(const QKeyEvent& event);  // 0 for keys without a code
// AltGr is neither Ctrl nor Alt.
Modifiers HeldKeys(Qt::KeyboardModifiers modifiers);
