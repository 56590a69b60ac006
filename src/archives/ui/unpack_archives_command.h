// Unpacks or tests whole archives: the selected ones, or the one that the panel shows.
#pragma once

#include "panels/model/side.h"

class QWidget;

namespace archives {

void UnpackCommand(QWidget* window, Side side, bool test);

}  // namespace archives
