// Search results and other lists in a panel that come from many folders. The name of such an entry is its
// full path, and the panel has no place (PanelListKind).
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "panels/model/panel_state.h"

void ShowResultsInPanel(Side side, tfilecollection list, PanelListKind kind = PanelListKind::SearchResults);

// Opens the folder of a file and puts the cursor on it. In an archive: "c:\a.zip/inner\name".
void GoToFoundFile(Side side, std::string_view path);

// Whether the entries are files on a disk, which PathOfEntry names. Not so in archives and on servers.
bool ListsLocalFiles(const PanelState& panel);
// The place for ContentsOf: the panel's own, or a local folder for search results.
Location PlaceOfEntries(const PanelState& panel);

// Removes entries; the cursor stays on its own, or goes to the next one.
void RemoveFromResults(PanelState& panel, const std::function<bool(const tfileitem& item)>& unwanted);
// Removes the files that are no longer there. Those on a volume that does not answer stay.
void RereadResults(PanelState& panel);

struct PathChange {
  std::string from, to;
};
// Search results are not listed again after files were renamed: this changes their paths. `changes` stand in
// the order in which they were made.
void RenameInResults(PanelState& panel, const std::vector<PathChange>& changes);
