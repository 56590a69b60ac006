// The window "Print directory": font, margins and printer above a preview.
#pragma once

#include "tools/print/printed_list.h"

class QWidget;

namespace tools {

void PrintFileList(QWidget* owner, PrintedList list);  // opens no window for an empty list

}  // namespace tools
