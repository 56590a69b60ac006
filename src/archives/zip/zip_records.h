// The headers of a ZIP archive as they are written. ZIP64 records appear exactly when a number needs them.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "archives/pack/pack_error.h"
#include "archives/zip/zip_directory.h"

namespace archives {

// Where the fields of the central header stand. Those of the local one stand two bytes earlier.
namespace zip_field {
constexpr std::size_t kMadeBy = 4, kNeeded = 6, kFlags = 8, kMethod = 10, kTime = 12, kCrc = 16,
                      kPackedSize = 20, kSize = 24, kNameLength = 28, kExtraLength = 30, kCommentLength = 32,
                      kDisk = 34, kInternal = 36, kExternal = 38, kOffset = 42;
constexpr std::size_t kLocalShift = 2;
}  // namespace zip_field
constexpr std::size_t kZipLongestField = 0xFFFF;

// One entry of the archive that is being written.
struct ZipMember {
  std::string
      header;  // the fixed part of the central one; lengths and place are filled in when it is written
  std::string name, extra = {}, comment = {};
  ZipPosition place = {};       // of its local header
  std::uint64_t localSize = 0;  // of that header with name and extra field

  void Set16(std::size_t field, std::uint16_t value);
  void Set32(std::size_t field, std::uint32_t value);
  // The host's bytes, with the flag for UTF-8 where they are that.
  void SetName(std::string_view innerName);
  std::string LocalHeader() const;  // for new entries, which have no descriptor
};

std::string WithoutExtraBlock(std::string_view extra, std::uint16_t tag);

// Writes the record that `make` gives for the place where it will stand, whole on one disk.
using PutZipRecord = std::function<PackError(const std::function<std::string(ZipPosition)>& make)>;
[[nodiscard]] PackError WriteZipDirectory(std::span<const ZipMember> members, std::string_view comment,
                                          const PutZipRecord& put);

}  // namespace archives
