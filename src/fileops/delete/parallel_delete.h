// Deletes a whole folder tree with several threads, where no question is due. What these functions leave is
// deleted entry by entry (delete_engine.cpp): links and mounts are not entered, and at most kDeepest levels.
//
//   if (!NeedsQuestions(folder, flags, stop, files)) SweepTree(folder, stop, deleted);
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>

#include "platform/files/open_folder.h"

// Whether the tree holds a hidden or read-only file that `flags` do not let go without a question, or could
// not be searched whole. `files` becomes the number of files in it.
bool NeedsQuestions(const HeldPath& folder, std::uint32_t flags, std::stop_token stop, int& files);
// Deletes what it can, also protected files, and reports no error: look whether the folder is gone. `deleted`
// is called every few files, by any of the threads.
void SweepTree(const HeldPath& folder, std::stop_token stop, const std::function<void(int files)>& deleted);
