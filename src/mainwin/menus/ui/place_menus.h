// The menus of places that a panel can go to: its history and the user's hotlist.
#pragma once

class TZARVANE;

void ShowHistoryMenu(TZARVANE& window, bool atPointer);
// Where: 0 over the active list, 1 at the pointer, 2 or 3 below the path of the right or left panel.
void ShowHotlistMenu(TZARVANE& window, int where);
