// A process may have few files open, and all its operations share them.
#pragma once

// How many folders to hold open: `usual` under the usual limit, fewer under a lower one, two at least.
int FoldersToHold(int usual);
