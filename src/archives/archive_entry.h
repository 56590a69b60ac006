// What all kinds of archives have in common: their type codes, an entry, and what can come of reading one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "panels/model/file_item.h"
#include "platform/files/file.h"

namespace archives {

// The numbers are stored in settings and locations. 6, 7 and 12 are packers only (pack dialog).
constexpr int kNoArchive = 0, kZip = 1, kArj = 2, kLha = 3, kRar = 4, kUc2 = 5, kGz = 8, kTar = 9, kCab = 10,
              kAce = 11;
constexpr int kFirstPlugin = 10000, kFirstTarPlugin = 10150, kLastPlugin = 10300;
constexpr bool IsPluginType(int type) {
  return type >= kFirstPlugin && type <= kLastPlugin;
}

enum class Result {
  Ok = 0,
  BadCrc = 1,  // also a wrong password
  CannotWrite = 2,
  CannotRead = 3,  // also: no such entry, a volume is missing, the data end early
  Damaged = 4,
  Aborted = 5,
  Unsupported = 6,
  Encrypted = 7,
};

// One step through the entries.
enum class Step {
  Entry,
  Ended,
  BrokeOff,  // damaged, cut off or cancelled: there may be further entries, but they cannot be read
};

enum class EntryKind : std::uint8_t { File, Folder, SymbolicLink, HardLink };

// The system that wrote an entry, by ZIP's numbers.
constexpr int kHostDos = 0, kHostUnix = 3, kHostNtfs = 11;

struct ArchiveEntry {
  std::string name;    // clean (CleanEntryName): "dir\name", no final backslash; "" when nothing is left
  std::string stored;  // as the archive has it; decoded to UTF-8, or the bytes of a Unix host
  std::string link;    // the text of a link; empty where it is the entry's data (ZIP, RAR)
  std::int64_t locator = 0;  // position of its header; the running number where there is none
  std::int64_t number = 0;   // running number, counted from 0
  std::int64_t size = kSizeUnknown, packedSize = kSizeUnknown;
  std::optional<FileTime> exactTime;
  DosTime time = kNoDate;
  std::uint32_t crc = 0;
  std::uint32_t flags = 0;        // flag::kUnpackable, kEncrypted, kMultiVolume, kContinued
  int method = 0;                 // in the format's own numbers
  std::uint32_t formatFlags = 0;  // the format's own bits
  std::uint16_t disk = 0;         // the volume of a set in which it begins
  std::uint16_t mode = 0;         // with the bits for the kind of file; 0: none is stored
  std::uint8_t attr = 0;
  EntryKind kind = EntryKind::File;

  bool IsFolder() const { return kind == EntryKind::Folder; }
  // 0 for a size that is unknown, or so absurd that sums would overflow.
  std::int64_t SizeForSum() const { return IsFolder() || size < 0 || size >= 1ll << 46 ? 0 : size; }
  // Sets `stored` and `name`, and makes a folder of what ends in a separator.
  void SetName(std::string_view bytes, int host, bool isUtf8 = false);
  void SetMode(std::uint32_t unixMode);    // and the kind, for folders and symbolic links
  void SetUnixTime(std::int64_t seconds);  // both times
  FileData AsFileData() const;             // as panels list it: Seq is the locator, Source the disk
};

// Whether `name` lies below `folder`. Case counts: "Doc" and "doc" are two folders.
bool IsInsideFolder(std::string_view name, std::string_view folder);
// The methods that are decoded here, or by the library or plug-in of the type.
bool CanUnpackMethod(int type, int method);

}  // namespace archives
