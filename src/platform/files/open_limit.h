// How many folders an operation may hold open. The limit for open files (often 1024) is the whole process's,
// and all its operations share it.
#pragma once

// `usual` under a limit of 1024 or more, fewer under a lower one, at least two.
int FoldersToHold(int usual);
