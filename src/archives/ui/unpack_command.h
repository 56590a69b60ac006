// F5 from an archive: asks for the target and unpacks the selected entries, in the background if the user
// likes.
#pragma once

#include <string>

#include "panels/model/side.h"

class QWidget;

namespace archives {

void UnpackFilesCommand(QWidget* window, Side side, std::string proposedTarget);

}  // namespace archives
