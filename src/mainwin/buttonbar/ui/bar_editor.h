// The dialogs that change a whole button bar, and one button. Both answer true for OK.
#pragma once

#include <string>

#include "mainwin/menus/user_entries.h"

class QWidget;

// Writes the bar. The user may switch to another file, which `file` names then. A sub-bar has a `parentBar`.
bool ShowButtonBarEditor(QWidget* window, std::string& file, const std::string& parentBar = {});
// The caller writes the entry.
bool ShowSingleButtonEditor(QWidget* window, const std::string& file, UserEntry& entry);
