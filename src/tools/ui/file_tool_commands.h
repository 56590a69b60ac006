// The commands that work on the file under the cursor: a dialog, the work, a message.
#pragma once

class QWidget;

namespace tools {

void SplitFileCommand(QWidget* window);
void CombineFilesCommand(QWidget* window, bool underCursor);  // else it refuses several selected files
void EncodeFileCommand(QWidget* window);
void DecodeFileCommand(QWidget* window);

}  // namespace tools
