// Selected entries as a text with one name on each line, for the clipboard and for files, and back.
#pragma once

#include <string>
#include <string_view>

#include "foundation/work/operation_host.h"
#include "panels/model/panel_state.h"

enum class NameList {
  Names = 0,
  Paths = 1,         // as the host has them: /home/me/a.txt
  NetworkPaths = 2,  // \\server\share\a.txt for what lies on a mounted share, else as Paths
};
// The selected entries, else the one under the cursor. Folders end in a delimiter. "": there is no entry.
std::string NamesAsText(PanelState& panel, NameList what);
bool SaveSelectionToFile(OperationHost& host, PanelState& panel, std::string_view file);
// Selects what the lines name, and nothing else. A line with wildcards takes all that match.
void SelectFromText(PanelState& panel, std::string_view text);
bool LoadSelectionFromFile(PanelState& panel, std::string_view file);

std::string PanelPathAsText(const PanelState& panel);  // the panel's place, as NameList::Paths
std::string DrivePathToUnc(std::string_view path);     // unchanged when it lies on no mounted share
