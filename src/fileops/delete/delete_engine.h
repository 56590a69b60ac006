// Deletes files, links and folder trees. Links and volumes that are mounted inside a tree are never entered;
// what no trash takes is deleted for good only when the user agrees.
#pragma once

#include "fileops/job/operation.h"

struct DeleteRules {
  bool recycle = false;               // into the trash
  bool foldersWithoutAsking = false;  // also folders that are not empty; changed by the answer "all"
  int files = 0;                      // counted beforehand; 0: not counted, and no percentages
  int done = 0;                       // files deleted or skipped so far
};

// Asks `text`. After the answer "All", which `all` remembers, it gives kDone without
// asking.
CopyResult AskToDelete(Operation& operation, int text, std::string_view path, bool& all);
// One file or link. Protected files and what cannot be deleted lead to questions. `quiet`: a file that is
// gone already is no question.
CopyResult DeleteOneFile(Operation& operation, const HeldPath& path, bool recycle, bool quiet = false);
// The same as part of a job, which counts it.
CopyResult DeleteOneOf(Operation& operation, const HeldPath& path, DeleteRules& rules);
// One folder, asking before it deletes one that is not empty.
CopyResult DeleteFolder(Operation& operation, const HeldPath& path, DeleteRules& rules);
// A folder with all its contents, without that question. kSkipped: it stays, with something in it.
CopyResult DeleteTree(Operation& operation, const HeldPath& path, DeleteRules& rules);
