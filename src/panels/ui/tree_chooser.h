// The window in which a folder is chosen from the tree of its drive.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

class FolderTree;
class QWidget;

// Opens at `start`, a full path. The answer ends with a backslash. std::nullopt: cancelled.
std::optional<std::string> ShowTreeDialog(QWidget* window, std::string_view start);
// For the "Tree" buttons of dialogs: the same, and a `path` that is not full counts from the other panel's
// folder.
std::optional<std::string> ChooseDirWithTree(QWidget* window, std::string_view path);
// What the button "Print" does. Set at start; without it the button is not there.
void SetTreePrinter(std::function<void(QWidget* over, const FolderTree& tree)> print);
