// The menu of the selected entries, else of the one under the cursor.
#pragma once

#include <QPoint>

class TZARVANE;

void ShowEntryMenu(TZARVANE& window, const QPoint& at);  // on the screen
void ShowEntryMenuAtCursor(TZARVANE& window);
