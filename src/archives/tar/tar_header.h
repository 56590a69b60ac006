// The header blocks of a TAR entry as they are written: ustar, with GNU's records for long names.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/files/entry.h"

namespace archives {

constexpr char kTarFile = '0', kTarHardLink = '1', kTarSymbolicLink = '2', kTarFolder = '5';

struct TarHeader {
  std::string name, link = {};  // in the host's bytes
  char type = kTarFile;
  std::uint32_t mode = 0;
  std::uint64_t size = 0;
  FileTime time = 0;
  std::string ownerFrom = {};  // an old header block whose owner and group go along
};

// Without `longRecords` the folders of a long name go into the prefix field. Nothing: it does not fit.
std::optional<std::string> TarHeaderBlocks(const TarHeader& header, bool longRecords);
std::string TarPadding(std::uint64_t size);  // up to a whole block

}  // namespace archives
