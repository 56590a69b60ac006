// What a run copies while another program is still writing it arrives as a part. At the end the original
// often gets an old date, and then the part looks newer. So the settings note what was copied soon after it
// was written.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>

#include "tools/sync/sync_side.h"

namespace tools {

void NoteFreshCopies(std::span<const Transfer> transfers, const SyncSide& from, const SyncSide& to,
                     FileTime compared);

class FreshCopies {
 public:
  FreshCopies();
  // Whether the newer file of the pair is such a copy, and its original has been written further since.
  bool IsPart(const SyncRow& pair, Side newer, const std::array<std::shared_ptr<SyncSide>, 2>& sides) const;

 private:
  std::unordered_map<std::string, std::string> notes_;
};

}  // namespace tools
