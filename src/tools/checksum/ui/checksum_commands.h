// Creating and verifying checksum files for the selected files of the active panel.
#pragma once

class QWidget;

namespace tools {

void CreateChecksumsCommand(QWidget* window);
void VerifyChecksumsCommand(QWidget* window, bool underCursor);  // else the selected files

}  // namespace tools
