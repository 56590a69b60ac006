// Asks where an encoded file goes, in which encoding and in parts of which size.
#pragma once

#include "tools/encode/encoder.h"
#include "tools/job/ui/folder_dialog.h"

namespace tools {

// Proposes the encoding and the lines of the request, and fills all but the input. False: cancelled.
bool ShowEncodeBox(QWidget* window, const FolderQuestion& question, EncodeRequest& request);

}  // namespace tools
