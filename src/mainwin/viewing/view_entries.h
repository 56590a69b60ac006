// The entries of the active panel on their way to a viewer or an editor, wherever they lie.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/messages.h"
#include "panels/model/panel_state.h"
#include "panels/place_provider.h"

constexpr int UM_VIEWFILE = WM_USER + 211;  // text: the full path of a file for the viewer

struct ViewChoice {
  bool internal;  // in the program's own viewer
  bool several;   // all selected files, not only the one under the cursor
  bool operator==(const ViewChoice&) const = default;
};
ViewChoice ChooseViewer(int viewerType, Modifiers held);
std::string OutsideViewerFor(std::string_view name);  // a stored command; "" for the internal viewer

// The selected files, or the one under the cursor. Folders are deselected. When no file is left, the user is
// told.
std::vector<FileData> FilesToShow(bool several);
// When the panel shows local files: those behind this one, then those before it.
std::vector<std::string> NeighboursOf(const FileData& file);
// As local files, or copies of them. std::nullopt: none came, and the user has been told why.
std::optional<LocalContents> FetchEntries(std::vector<FileData> entries);

// Starts a stored command on the first file. A copy is watched: when the program changes it, the user is
// asked whether it goes back to where it came from.
void StartOnFile(const std::string& command, LocalContents contents);
