// What a run copies while another program is still writing it arrives as a part. At the end the original
// often gets an old date, and then the part looks newer. So the settings note what is copied soon after it
// was written.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>

#include "tools/sync/sync_side.h"

namespace tools {

class FreshCopies {
 public:
  FreshCopies();
  // Whether the newer file of the pair is such a copy, and its original has grown since.
  Suspicion Suspect(const SyncRow& pair, Side newer,
                    const std::array<std::shared_ptr<SyncSide>, 2>& sides) const;

 private:
  std::unordered_map<std::string, std::int64_t> sizes_;  // of the originals, when they were copied
};

// Before anything is copied: a crash may come.
void NoteFreshCopies(std::span<const Transfer> transfers, const SyncSide& from, const SyncSide& to,
                     FileTime compared);
// After all was copied: the notes of what has not changed meanwhile, and of earlier copies that these
// replace.
void ForgetFreshCopies(std::span<const Transfer> transfers, SyncSide& from, const SyncSide& to,
                       FileTime compared, SyncRun& run);

}  // namespace tools
