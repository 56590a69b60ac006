// The last question before a synchronisation.
#pragma once

#include <span>

#include "tools/sync/sync_run.h"

class QLineEdit;
class QWidget;

namespace tools {

// Of `choices` only `confirm` goes in. False: cancelled, or the rows ask for nothing.
bool ShowSyncOptions(QWidget* owner, const TreeComparison& comparison, std::span<const int> rows,
                     SyncChoices& choices);

// The button ">>" that chooses a folder for a line.
QWidget* MakeBrowseButton(const char* name, QLineEdit* line);

}  // namespace tools
