// The central directory of a ZIP archive, for all who read one: listing, unpacking, verifying and updating.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "archives/archive_entry.h"
#include "archives/zip/zip_volumes.h"
#include "platform/files/file.h"

namespace archives {

constexpr std::string_view kZipLocalMark = "PK\3\4", kZipCentralMark = "PK\1\2", kZipEndMark = "PK\5\6",
                           kZip64EndMark = "PK\6\6", kZip64LocatorMark = "PK\6\7",
                           kZipDescriptorMark = "PK\7\b";  // also begins a split archive
constexpr std::size_t kZipLocalSize = 30, kZipCentralSize = 46, kZipEndSize = 22;
constexpr std::uint16_t kZip64Block = 1, kUnixTimeBlock = 0x5455, kUnicodeNameBlock = 0x7075;  // extra fields
constexpr char kZipHasModified = 1;  // the first byte of kUnixTimeBlock
// General-purpose bits, in ArchiveEntry::formatFlags.
constexpr std::uint16_t kZipEncrypted = 1, kZipHasDescriptor = 8, kZipUtf8 = 0x800;
// Above them stands the byte of the stored time that tells a wrong password.
constexpr int kZipCheckShift = 16;
std::uint32_t ZipFlags(std::string_view header, std::size_t at);

// The end record, with the values of the ZIP64 one where there is one.
struct ZipEnd {
  int disk = 0;
  ZipPosition directory;  // as stored
  std::uint64_t directorySize = 0, count = 0;
  std::int64_t position = 0;  // of the first end record: the directory ends here
  std::string comment;
};
std::optional<ZipEnd> FindZipEnd(const File& file);

// The views live as long as the directory.
struct ZipRecord {
  ArchiveEntry entry;       // locator: the local header's position in the file, data in front included
  std::string_view header;  // the 46 fixed bytes
  std::string_view name, extra, comment;
};

class ZipDirectory {
 public:
  Result Read(ZipVolumes& volumes);  // Damaged without an end record
  Step Next(ZipRecord& record);      // also gives entries whose clean name is empty

  const std::string& Comment() const { return end_.comment; }
  std::int64_t Begin() const { return end_.directory.offset + front_; }  // of the directory, in its file
  bool IsVolume() const { return end_.disk != 0; }

 private:
  Result ReadAcrossVolumes(ZipVolumes& volumes);

  ZipEnd end_;
  // Length of a program in front of the archive, where the stored offsets do not count it; else 0.
  std::int64_t front_ = 0;
  std::string bytes_;
  std::size_t at_ = 0;
};

// The data of the first block with that tag in an extra field.
std::optional<std::string_view> FindExtraBlock(std::string_view extra, std::uint16_t tag);
// Where the entry's data begin, behind its local header.
Result FindZipData(ZipVolumes& volumes, const ArchiveEntry& entry, ZipPosition& data);

}  // namespace archives
