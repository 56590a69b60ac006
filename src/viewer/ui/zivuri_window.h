// The viewer in a window of its own. These windows have no parent, so no dialog blocks them.
#pragma once

#include <string>
#include <vector>

#include "foundation/files/work_folder.h"

class QWidget;

namespace viewer {

// Shows the first of these files, given by their full paths. `copies` is the folder of those that are
// temporary: it goes when the window closes. Null when there is nothing to show; the user has been told why.
// The title shows `origin`, with its final delimiter, in place of the folder of the copies. "Next file" goes
// on to `neighbours`, and from the last of them to the first file again.
QWidget* OpenZivuri(std::vector<std::string> files, WorkFolder copies = {}, std::string origin = {},
                    const std::vector<std::string>& neighbours = {});

void CloseAllZivuris();  // at the end of the program

}  // namespace viewer
