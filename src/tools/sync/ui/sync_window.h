// The window "Synchronize directories", for the places of the two panels.
#pragma once

class QWidget;

namespace tools {

void SyncDirectories(QWidget* window);

}  // namespace tools
