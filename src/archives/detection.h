// What kind of archive a file is: by its contents, by the packer plug-ins, last by the extension ".zip".
#pragma once

#include <cstdint>
#include <string_view>

#include "archives/archive_entry.h"
#include "platform/files/file.h"

namespace archives {

struct Detection {
  int type = kNoArchive;
  std::int64_t offset = 0;  // where the archive begins inside a program; ZIP finds that by itself
  bool volume = false;      // one volume of a ZIP or ARJ set
};

// A file that cannot be read is no archive.
Detection DetectArchiveType(std::string_view path);
Detection DetectArchiveType(const File& file, std::string_view path);
int GetArchiveType(std::string_view path);
bool IsMultiVolumeArchive(std::string_view path);

}  // namespace archives
