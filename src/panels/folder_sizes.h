// The sizes of folders in a panel: a worker adds up the files in them, one folder after the other, and the
// list shows each sum in place of "<DIR>" when it is known.
#pragma once

#include "panels/model/side.h"

// For Space on a folder. Does nothing on a file, on a selected folder, and without the setting countOnSpace.
void CountFolderUnderCursor(Side side);
void CountAllFolders(Side side);  // sorts the list again at the end
void StopCounting(Side side);
// Stops what was begun for a list that the panel no longer shows. Call it whenever that may be so.
void StopCountingFormerList(Side side);
// Takes the sums over into the lists: for UM_FOLDERSIZE, which the worker posts after each folder.
void ShowFolderSizes();
