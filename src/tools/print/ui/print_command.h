// Printing the list of the active panel, and the tree of the folder chooser.
#pragma once

class FolderTree;
class QWidget;

namespace tools {

void PrintFileListCommand(QWidget* window, bool withSubfolders);
void PrintTree(QWidget* over, const FolderTree& tree);

}  // namespace tools
