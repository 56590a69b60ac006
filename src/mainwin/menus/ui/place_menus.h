// The menus of places that a panel can go to: its history and the user's hotlist.
#pragma once

class TZARVANE;

void ShowHistoryMenu(TZARVANE& window, bool atPointer);
// Where the hotlist opens: the argument of cm_DirectoryHotlist.
enum HotlistPlace : int { kOverActiveList, kAtPointer, kBelowRightPath, kBelowLeftPath };
void ShowHotlistMenu(TZARVANE& window, HotlistPlace where);
