// Whole folder trees at once, with several threads: for what raises no question. Neither enters links nor
// folders on which something is mounted, nor go deeper than kDeepest (parallel_delete.cpp) levels.
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>

#include "platform/files/open_folder.h"

// Whether the tree holds a file, hidden or read-only, whose question is due by `flags`; also when that cannot
// be told. `files` counts what lies in it.
bool NeedsQuestions(const HeldPath& folder, std::uint32_t flags, std::stop_token stop, int& files);
// Deletes all that can be deleted, also protected files, and leaves the rest. `deleted` is called by any
// thread, every few files.
void SweepTree(const HeldPath& folder, std::stop_token stop, const std::function<void(int files)>& deleted);
