// What the main window shows of open connections: their drive buttons, the connection bar, the log.
#pragma once

#include <QPoint>

#include "commands/subsystem.h"

class TZARVANE;

// Renews drive bars, drive boxes and the connection bar. Whoever opens or closes a connection posts
// kRereadDriveBars, which leads here.
void ShowConnections(TZARVANE& window);
Subsystem ConnectionControls(TZARVANE& window);  // the bar's commands, and UM_LOGLINE

void EditFtpAsciiMasks();  // asks which files are transferred as text, and saves the answer

// For a right click on a drive; only digits have this menu. True: the user wants to see that connection.
bool ShowFtpDrivePopup(TZARVANE& window, char drive, const QPoint& at);
void ShowRawListing(Side side);  // in the viewer, as the server sent it
