// Renaming one entry by typing over its name.
#pragma once

#include <string>
#include <string_view>

#include "fileops/guards/seen_folders.h"
#include "panels/model/side.h"

// What becomes of the entry at `path`: a name, a pattern for it ("*.bak"), or a path to move it to (".." for
// the parent folder).
std::string RenameTarget(std::string_view path, std::string_view typed);

// The entry under the cursor of a panel; both panels show it at once. True when it has the new name. Errors
// are told. `seen` is its folder, from before the user typed.
bool RenameCursorEntry(Side side, std::string_view typed, const SeenFolders& seen = {});
