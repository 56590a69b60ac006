// The commands that put files into archives and take entries out of them.
#pragma once

#include <memory>

#include "archives/archive_place.h"
#include "commands/subsystem.h"
#include "fileops/job/panel_entries.h"

class QWidget;

namespace archives {

void AddPackCommands(Subsystem& archives, QWidget& window, std::shared_ptr<ArchivePlace> place);

// Asks with the pack dialog, and packs local files into that archive, at that folder. Entries that were
// dropped from outside have no rows.
void PackFilesTo(QWidget* window, Side side, PanelEntries entries, const Location& target, bool move);

}  // namespace archives
