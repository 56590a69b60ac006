// Dialogs about this computer, a volume's label and a program file's version.
#pragma once

#include <string>

class QWidget;

void ShowSystemInfo(QWidget* window);
// For the volume that holds `folder`. True: closed with OK.
bool VolumeLabelDialog(QWidget* window, const std::string& folder);
void ShowVersionInfo(QWidget* window, const std::string& file);
