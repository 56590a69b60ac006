// Cuts a file into the parts .001, .002 ... and writes their description beside them.
#pragma once

#include "tools/file_tool.h"
#include "tools/split/part_size.h"

namespace tools {

// Follow the ToolCodes.
enum SplitCode : int {
  kTooManyParts = 7,  // more than .999
  kNotErased = 8,     // the files on the target disk could not be deleted
};

struct SplitRequest {
  std::string input, folder;
  std::uint64_t bytesPerFile = kAsMuchAsFits;
  bool eraseTarget = false;  // empties each removable disk first
};

ToolResult SplitFile(const SplitRequest& request, OperationHost& host, Progress& progress);

}  // namespace tools
