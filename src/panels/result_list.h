// Search results and other generated lists in a panel. Such a list has no place: its entries are local files
// that bear their whole paths.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "panels/model/panel_state.h"

void ShowResultsInPanel(Side side, tfilecollection list, PanelListKind kind = PanelListKind::SearchResults);

// Opens the folder of a file and puts the cursor on it. In an archive: "c:\a.zip/inner\name".
void GoToFoundFile(Side side, std::string_view path);

// Whether PathOfEntry gives paths that can be opened as they are.
bool ListsLocalFiles(const PanelState& panel);
// The place to ask for the contents of its entries. Search results have none, but are local files.
Location PlaceOfEntries(const PanelState& panel);

struct PathChange {
  std::string from, to;
};
// A generated list is never read again, so it must be told, in the order in which they happened.
void RenameInResults(PanelState& panel, const std::vector<PathChange>& changes);
