// The dialogs for the viewer's settings. They need no viewer. Without a parent they stand over the main
// window.
#pragma once

#include "platform/errors.h"

class QWidget;

namespace viewer {

// Both answer true on OK.
bool ShowZivuriConfig(QWidget* parent);
bool ShowPrintConfig(QWidget* parent);

// Tells the user when writing the settings went wrong.
bool SettingsSaved(QWidget* over, IoError error);

}  // namespace viewer
