// The commands that need the window: its parts, dialogs, menus and the clipboard.
#pragma once

class KeyFilter;
class PanelEvents;
class TZARVANE;

// Once, at start. All three live as long as the program.
void SetWindowCommands(TZARVANE& window, KeyFilter& keys, PanelEvents& events);
