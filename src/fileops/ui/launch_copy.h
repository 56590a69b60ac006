// Enter on a file that lies in an archive or a plug-in: its local copy is started like any document.
#pragma once

#include <string>

#include "panels/place_provider.h"
#include "platform/process/programs.h"

class QWidget;

// False: the user has been told why not.
bool LaunchLocalCopy(QWidget* window, const std::string& path, bool inTerminal, Process& process);
// Starts the first file and watches it, so that changes go back into the archive or plug-in.
void OpenCopy(QWidget* window, LocalContents copy, bool inTerminal);
