// Asks where the parts of a file go, and how large they are.
#pragma once

#include "tools/job/ui/folder_dialog.h"
#include "tools/split/split_file.h"

namespace tools {

// Fills all but the input. False: cancelled.
bool ShowSplitDialog(QWidget* window, const FolderQuestion& question, SplitRequest& request);

}  // namespace tools
