// The folders between the target and its entries. Any of them can be swapped for another while a question is
// open, so they are noted before the first one, and looked at again before anything is put below them.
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

class TargetWays {
 public:
  TargetWays(Operation& operation, std::string_view target);

  // What stands of the folders on the way to `name`. False: the user has stopped, and knows it.
  bool Note(std::string_view name, EntryTargets::Kind kind);
  // EntryTargets::Make, unless one of these folders has been swapped since, or the user has stopped:
  // io::kAborted, and he knows it.
  [[nodiscard]] IoError Make(EntryTargets& targets, std::string_view name, EntryTargets::Kind kind,
                             EntryTarget& target);
  void LookAgain() { inPlace_.clear(); }  // after a question

 private:
  using Folders = std::set<std::string, std::less<>>;  // by path, with a final delimiter

  std::vector<std::string_view> NewOnWay(std::string_view path, const Folders& known) const;

  Operation& operation_;
  const std::string target_;
  Folders noted_;    // also those that do not exist
  Folders inPlace_;  // as was seen since lookedMs_
  std::int64_t lookedMs_ = 0;
};

}  // namespace archives
