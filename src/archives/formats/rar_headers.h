// The blocks of a RAR archive (versions 1.5 to 4), and the names of its volumes.
#pragma once

#include <string>
#include <string_view>

#include "archives/archive_entry.h"
#include "platform/files/file.h"

namespace archives {

struct RarBlock {
  static constexpr int kMain = 0x73, kFile = 0x74, kEnd = 0x7B;
  // Flags of the main header, of file headers, and of the end.
  static constexpr std::uint16_t kVolume = 1, kSolid = 8, kHeadersEncrypted = 0x80;
  static constexpr std::uint16_t kBeganEarlier = 1, kGoesOn = 2, kEncrypted = 4;
  static constexpr std::uint16_t kNextVolume = 1;

  Step Read(const File& file, std::int64_t at);
  void Describe(ArchiveEntry& entry) const;  // of a file header
  bool FromUnix() const;
  std::uint32_t Crc() const;  // of a file's last part: that of the whole file
  std::int64_t Data() const { return position + header.size(); }
  std::int64_t End() const { return Data() + dataSize; }

  std::string header;
  std::int64_t position = 0, dataSize = 0;
  int type = 0;
  std::uint16_t flags = 0;
};

// x.part1.rar gives x.part2.rar; x.rar gives x.r00, x.r99 gives x.s00.
std::string NextRarVolume(std::string_view path);
// "part2" or "r00", as the question for it calls it.
std::string RarVolumeLabel(std::string_view path);

}  // namespace archives
