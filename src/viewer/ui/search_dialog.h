// Asks for a text to find and how to find it.
#pragma once

#include <string_view>

#include "viewer/search_state.h"

class QWidget;

namespace viewer {

// True on OK; `request` is changed only then. Without an owner it stands over the main window.
bool SearchTextDlg(QWidget* owner, std::string_view caption, bool regexAllowed, SearchRequest& request);

}  // namespace viewer
