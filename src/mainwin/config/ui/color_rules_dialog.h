// The dialog "Define colors by file type".
#pragma once

#include <optional>

#include "panels/drawing/panel_colors.h"

class QColor;
class QWidget;

namespace config {

// Shows the rules in the panels' `colors`. True: it ended with OK, and they are written.
bool ShowColorsByTypeDialog(QWidget* window, const PanelColors& colors);

// The toolkit's dialog, with colours as the settings keep them. `usual` is shown first where `chosen` is
// below 0.
std::optional<int> ChooseColor(QWidget* window, int chosen, const QColor& usual);

}  // namespace config
