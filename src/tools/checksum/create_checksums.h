// Writes the checksums of files into one checksum file, or into one for each.
#pragma once

#include "fileops/job/operation.h"
#include "tools/checksum/checksum_line.h"

namespace tools {

struct ChecksumRequest {
  struct File {
    std::string name;  // counts from the folder, or is a full path
    std::uint64_t size = 0;
  };
  std::string folder;  // with a final backslash
  std::vector<File> files;
  std::string target;  // for separate files its name is a mask
  SumKind kind = SumKind::Crc;
  bool separate = false;
};

std::string ProposedChecksumFile(const ChecksumRequest& request);

// Returns the folders that were written to. The user is told of failures while it runs.
std::set<std::string> CreateChecksums(const ChecksumRequest& request, Operation& operation);

}  // namespace tools
