// Small dialogs that tell about this machine, a volume and a program file.
#pragma once

#include <string>

class QWidget;

void ShowSystemInfo(QWidget* window);
bool VolumeLabelDialog(QWidget* window, const std::string& folder);  // of the volume that holds it; true: OK
void ShowVersionInfo(QWidget* window, const std::string& file);
