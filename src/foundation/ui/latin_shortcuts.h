// Shortcuts and underlined letters where the layout types no Latin letters. Qt finds them when the user has a
// Latin layout beside it; without one Ctrl+Q on a Russian keyboard would do nothing.
#pragma once

class QEvent;
class QObject;

// For each event before it is delivered. A key that a window gets with Ctrl or Alt, or in an open menu, and
// that nobody knows by its own letter, is pressed again as the Latin letter that stands beside it. True: that
// is done.
bool PressedAsLatinLetter(QObject* receiver, QEvent* event);
