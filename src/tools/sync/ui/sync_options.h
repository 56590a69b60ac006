// The dialog "Synchronize": how many files will be copied and deleted, and where to.
#pragma once

#include <span>

#include "tools/sync/sync_run.h"

class QLineEdit;
class QWidget;

namespace tools {

// Fills `choices`; of the old ones it proposes only `confirm` again. False: cancelled, or no row has a
// direction.
bool ShowSyncOptions(QWidget* owner, const TreeComparison& comparison, std::span<const int> rows,
                     SyncChoices& choices);

// The button ">>" that chooses a folder for a line.
QWidget* MakeBrowseButton(const char* name, QLineEdit* line);

}  // namespace tools
