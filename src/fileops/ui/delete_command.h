// The command that deletes entries of a panel.
#pragma once

#include "panels/model/side.h"

class QWidget;

struct DeleteCommand {
  Side side = kLeft;
  bool otherWay = false;   // Shift or the right mouse button: for good in place of into the trash, or back
  bool fromMouse = false;  // something was dropped: the user may not want to be asked
};
void DeleteFilesCommand(QWidget* window, const DeleteCommand& command);
