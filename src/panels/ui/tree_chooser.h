// The window in which a folder is chosen from the tree of its drive.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

class FolderTree;
class QWidget;

// Opens at `start`, a full path. The answer ends with a backslash.
std::optional<std::string> ShowTreeDialog(QWidget* window, std::string_view start);
// What every "Tree" button calls: what is no full path begins at the folder of the other panel.
std::optional<std::string> ChooseDirWithTree(QWidget* window, std::string_view path);
// What its button "Print" does. Set once at start; without it there is no such button.
void SetTreePrinter(std::function<void(QWidget* over, const FolderTree& tree)> print);
