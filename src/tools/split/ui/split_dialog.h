// Asks where the parts of a file go, and how large they are.
#pragma once

#include "tools/split/split_file.h"
#include "tools/ui/folder_dialog.h"

namespace tools {

// Fills all but the input. False: cancelled.
bool ShowSplitDialog(QWidget* window, const FolderQuestion& question, SplitRequest& request);

}  // namespace tools
