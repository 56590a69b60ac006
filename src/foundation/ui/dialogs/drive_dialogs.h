// Dialogs that ask for drives.
#pragma once

#include <string_view>

class Dialog;
class QComboBox;
class QWidget;

// "Drive not found!" Ends with kFirstAnswer + the index of the chosen letter, or with kCancel.
Dialog* MakeDriveDialog(std::string_view letters, char proposed);

// Replaces the text of the box by the roots of the drives that the user selects: c:\;d:\ .
void SelectSearchDrives(QWidget* window, QComboBox& box);
