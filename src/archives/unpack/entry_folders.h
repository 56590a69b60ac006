// The folders between the target and the files that are unpacked below it. While a question is open somebody
// may swap one of them for another folder or a link. So the state of all is noted before the first question,
// and compared before a file is put below them.
//
//   EntryFolders folders(operation, target);
//   for (each entry) folders.Note(name, kind);                    // before the first question
//   for (each entry) folders.Make(targets, name, kind, target);  // then the file can be created there
//   folders.CheckAgain();                                         // after each question
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "archives/archive_entry.h"
#include "fileops/job/operation.h"
#include "foundation/files/entry_target.h"

namespace archives {

inline EntryTargets::Kind KindOfTarget(const ArchiveEntry& entry) {
  return entry.IsFolder() ? EntryTargets::kFolder : EntryTargets::kFile;
}

class EntryFolders {
 public:
  EntryFolders(Operation& operation, std::string_view target);

  // Notes which of the folders above `name` exist, and which they are. False: the user has cancelled.
  bool Note(std::string_view name, EntryTargets::Kind kind);
  // Makes the folders that are missing, and gives the path for the entry (EntryTargets::Make). io::kAborted:
  // the user has cancelled, or was told that one of the folders is another one now.
  [[nodiscard]] IoError Make(EntryTargets& targets, std::string_view name, EntryTargets::Kind kind,
                             EntryTarget& target);
  void CheckAgain() { unchanged_.clear(); }  // after a question

 private:
  using Folders = std::set<std::string, std::less<>>;  // by path, with a final delimiter

  std::vector<std::string_view> FoldersNotIn(const Folders& known, std::string_view path) const;

  Operation& operation_;
  const std::string target_;
  Folders noted_;      // also those that do not exist
  Folders unchanged_;  // found so since checkedMs_
  std::int64_t checkedMs_ = 0;
};

}  // namespace archives
