// The right mouse button on paths, drives and the delete button: the menu of that folder, drive or the trash.
#pragma once

#include "panels/model/side.h"

class QPoint;
class TZARVANE;

void ShowMenuOfPanel(TZARVANE& window, Side side, const QPoint& at);  // of the folder that it shows
void ShowMenuOfPath(TZARVANE& window, Side side,
                    const QPoint& at);  // the same, unless menus on paths are forbidden
bool ShowMenuOfDrive(TZARVANE& window, Side side, char letter, const QPoint& at);  // false: that is no drive
void ConnectTrashMenu(TZARVANE& window);
