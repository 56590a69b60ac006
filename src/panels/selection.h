// Commands that select many entries at once, and selections as lists of names for the clipboard and for
// files.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "foundation/work/operation_host.h"
#include "panels/model/panel_state.h"

// "*.txt", ">saved search" or "<regular expression". How many entries match; 0: "No matches found!" (text
// 17). Folders are taken by the setting markDirectories; unselecting always takes them.
int SelectByMask(PanelState& panel, std::string_view mask, bool select);
int SelectByExtension(PanelState& panel, bool select);  // of the entry under the cursor
void SelectAllFiles(PanelState& panel);
void UnselectAllFiles(PanelState& panel);  // and remembers what was selected
void InvertSelection(PanelState& panel);

// Space on a folder that is not selected yet: a worker adds up its files. The window calls ShowFolderSizes
// when UM_FOLDERSIZE arrives. Where nothing is to be counted, nothing happens.
void CountFolderUnderCursor(Side side);
void CountAllFolders(Side side);  // on the user's wish; sorts again at the end
void StopCounting(Side side);
void StopCountingFormerList(Side side);  // whenever the list may be another one
void ShowFolderSizes();

enum class NameList { Names = 0, Paths = 1, NetworkPaths = 2 };
// The selected entries, else the one under the cursor, one per line; folders end in a delimiter. Paths are
// those of the host. "": there is nothing to take.
std::string NamesAsText(PanelState& panel, NameList what);
bool SaveSelectionToFile(OperationHost& host, PanelState& panel, std::string_view file);
// Selects what the lines name, and nothing else. A line with wildcards takes all that match.
void SelectFromText(PanelState& panel, std::string_view text);
bool LoadSelectionFromFile(PanelState& panel, std::string_view file);

std::string PanelPathAsText(const PanelState& panel);
std::string DrivePathToUnc(std::string_view path);  // unchanged when it lies on no network volume
