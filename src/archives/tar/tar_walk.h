// The walk over the headers of a TAR archive, for listing, unpacking and updating.
#pragma once

#include <cstdint>
#include <string_view>

#include "archives/archive_entry.h"
#include "platform/files/file.h"

namespace archives {

constexpr std::int64_t kTarBlock = 512;
constexpr int kTarSparse = 1;  // the method of sparse members, which are not unpacked

std::uint32_t TarHeaderSum(std::string_view block);  // the checksum field counts as eight blanks
bool TarHeaderValid(std::string_view block);

struct TarRecord {
  ArchiveEntry entry;  // locator: its own header block, whose CRC is formatFlags; the data follow it
  std::string name;    // in the archive's own bytes
  char type = '0';
  bool listed = true;  // false: a record that panels hide ('g', devices, pipes, volume labels)
  // From its first 'L', 'K' or 'x' record to behind its padded data. In a cut archive `end` lies beyond the
  // file, and the next step is BrokeOff.
  std::int64_t begin = 0, end = 0;
};

// Gives every record, also the hidden ones and those whose clean name is empty.
class TarWalk {
 public:
  explicit TarWalk(const File& file) : file_(file), size_(static_cast<std::int64_t>(file.Size())) {}
  Step Next(TarRecord& record);
  std::int64_t Position() const { return position_; }  // after Ended: where new records can be written

 private:
  const File& file_;
  const std::int64_t size_;
  std::int64_t position_ = 0;
};

}  // namespace archives
