// Comparing two files by their contents.
#pragma once

#include <string>
#include <vector>

#include "foundation/files/work_folder.h"
#include "tools/compare/compare_request.h"

class QWidget;

namespace tools {

// Says that the files are identical, or opens a window that shows them; a path may be empty. `copies` are the
// folders of files that are temporary: they go when they are no longer needed.
void CompareByContent(QWidget* owner, const BySide<ComparedFile>& files, std::vector<WorkFolder> copies = {});

void CompareTwoFilesCommand(QWidget* window);

}  // namespace tools
