// The window "Find files", which also defines saved searches for the selection dialogs.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class QWidget;

namespace tools {

// Goes to a hit or shows all of them in the active panel, when the user wants that. The last two arguments
// are those of FindFilesStart.
void FindFilesCommand(QWidget* window, bool inCursorDir, std::int64_t start);

// Gives the name that was saved last, an empty one when some were only deleted, and none without a change.
std::optional<std::string> DefineSearchTemplate(QWidget* over, std::string_view name);

}  // namespace tools
