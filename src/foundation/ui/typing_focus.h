#pragma once

#include <Qt>

// For moving the keyboard from a list to a line while somebody types. With any other reason the toolkit
// breaks off what an input method composes, and letters that are on their way get lost.
constexpr Qt::FocusReason kWhileTyping = Qt::PopupFocusReason;
