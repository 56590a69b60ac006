// The question for the target of a copy, move or link: what is proposed, and what the typed answer means.
//
//   ProposeTarget(kind, entries, folder);  // the user changes it to `typed`
//   FindDestination(typed, taken);
#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "fileops/job/operation.h"
#include "fileops/job/panel_entries.h"

struct TargetProposal {
  std::string prompt, target;
};
// `folder`: where the other panel stands; "" asks for a new name only.
TargetProposal ProposeTarget(OperationKind kind, const std::vector<FileData>& entries,
                             std::string_view folder);

struct CopyDestination {
  std::string folder;        // "": each entry stays in its own folder
  std::string mask = "*.*";  // makes the new names
  std::string refusal = {};  // why it cannot be done, for the user
};
// Whether an existing folder is meant, into which `entry` shall go. A link of the entry's own name, which the
// line proposes, or of another user may have been put there to lead it elsewhere.
bool NamesFolder(const std::string& path, std::string_view entry);
// Understands what the user typed: a folder, a new name or a mask, with or without a path. Looks at the disk,
// as all functions below.
CopyDestination FindDestination(std::string_view typed, const PanelEntries& taken);
std::string ExpandTargetPath(std::string_view typed, const PanelEntries& taken);

struct CopySum {
  std::int64_t bytes = 0;
  bool severalFiles = false;              // the progress window shows a second bar for the sum
  bool fits = true;                       // into the free space of the target
  std::vector<std::int64_t> folderSizes;  // of the folders that were counted completely, else -1
};
// Everything is 0 when the user does not want the sum, when nothing needs space, or when he stopped it.
CopySum SumBeforeCopy(OperationKind kind, const PanelEntries& taken, std::string_view folder,
                      std::string_view filter, std::stop_token stop);
