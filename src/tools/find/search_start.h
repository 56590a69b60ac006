// Where a search begins: from a panel, and from the line "Search in".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

// What "Search in" proposes; "": the panel cannot be searched. `start` is 0, "\" for the active panel's
// folder, 1 for the right one's, 2 for the left one's, or a drive letter.
std::string FindFilesStart(bool inCursorDir, std::int64_t start);

// An archive inside another one, which a panel shows, is searched in its copy. Any other text stays.
std::string StartOnDisk(const std::string& searchIn);

// The full paths in a text like "c:\a;/home/b". Only a ";" before an absolute path separates. A relative one
// counts from `panelPath`.
std::vector<std::string> StartFolders(std::string_view typed, std::string_view panelPath);

}  // namespace tools
