// F4: the user's editor for a file, for the one under the cursor of the active panel, or for one whose name
// is asked for and which is made when it is missing.
#pragma once

#include <string>

void EditFile(const std::string& path);
void EditCursorFile();
void EditNamedFile();
