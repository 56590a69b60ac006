// What a copy takes along beside its contents: rights, attributes and dates. What the target's volume or the
// user's rights do not allow is left out.
#pragma once

#include <cstdint>
#include <string_view>

#include "fileops/job/operation.h"
#include "platform/files/new_file.h"

struct CopyStyle {
  bool access = false;  // owner, group, mode and access list; else the mode only, less the umask
  bool userAttributes = false;
  bool makesWritable = false;  // files on a disc are all read-only; their copies shall not be
};
CopyStyle StyleOf(Operation& operation, std::uint64_t sourceVolume, std::string_view source);

// The mode that a copy is created with: while it is written, it is never more open than its source.
std::uint32_t FirstMode(const Entry& source, const CopyStyle& style);
// `copy` is complete and has no name yet. `from` is the open source, `entry` what it looked like.
void CopyFileProperties(std::string_view source, const File& from, const Entry& entry, const CopyStyle& style,
                        NewFile& copy);
// After the contents: without these rights the folder could not be filled.
void CopyFolderProperties(const OpenFolder& from, const Entry& entry, const CopyStyle& style,
                          const OpenFolder& copy);
