// F4: the user's editor for the file under the cursor of the active panel, or for one whose name is asked for
// and which is made when it is missing.
#pragma once

void EditCursorFile();
void EditNamedFile();
