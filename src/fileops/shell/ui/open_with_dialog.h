// Lets the user choose a program for a file that no program opens by itself.
#pragma once

#include <string>

class QWidget;

// False when the desktop has no program to choose from.
bool ShowOpenWith(QWidget* window, const std::string& path);
