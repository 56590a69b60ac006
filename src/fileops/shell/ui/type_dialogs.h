// The editors of a file type: its description, icon and actions. Only what the user changes is written, since
// every key that is written hides the desktop's own from then on.
#pragma once

#include <string>

class QWidget;

namespace shell {

bool EditFileTypeDlg(QWidget* owner, const std::string& type);  // true: something was written

}  // namespace shell
