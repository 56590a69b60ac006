// Cuts a file into the parts .001, .002 ... and writes their description beside them.
#pragma once

#include "tools/file_tool.h"
#include "tools/split/part_size.h"

namespace tools {

enum SplitCode : int { kTooManyParts = 7, kNotErased = 8 };

struct SplitRequest {
  std::string input, folder;
  std::uint64_t bytesPerFile = kAsMuchAsFits;
  bool eraseTarget = false;  // empties each removable disk first
};

ToolResult SplitFile(const SplitRequest& request, OperationHost& host, Progress& progress);

}  // namespace tools
