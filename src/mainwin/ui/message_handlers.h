// What the main window does with the messages of other subsystems and threads.
#pragma once

#include <string>

#include "commands/subsystem.h"

class QWidget;
class TZARVANE;

Subsystem WindowMessages(TZARVANE& window);

// Reads panels and drives again, by the flags of foundation/work/messages.h. The panels wait for as long as a
// dialog or a menu is open: its command means the place and the entries that were shown when it opened.
void RereadPanels(TZARVANE& window, int flags);
void RereadPanelsNow(TZARVANE& window, int flags);
// When the user comes back to the window: re-reads the panels that other programs may have changed.
void RereadAfterReturn(TZARVANE& window);
// Each panel for which there is a path shows it.
void OpenPaths(TZARVANE& window, const std::string& left, const std::string& right);

// Restores the window, also from the tray, and activates it or the dialog that is open over it.
void ComeForward(QWidget& window, const std::string& token = {});
