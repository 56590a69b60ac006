// The menus of places that a panel can go to: its history and the user's hotlist.
#pragma once

class TZARVANE;

// Where they open: the argument of cm_HistoryList and cm_DirectoryHotlist.
enum MenuPlace : int { kOverActiveList, kAtPointer, kBelowRightPath, kBelowLeftPath };
void ShowHistoryMenu(TZARVANE& window, MenuPlace where);
void ShowHotlistMenu(TZARVANE& window, MenuPlace where);
