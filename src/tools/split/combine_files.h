// Joins files whose names count upwards, and checks the result against their description.
#pragma once

#include "tools/file_tool.h"

namespace tools {

enum CombineCode : int { kJoinedUnchecked = -1, kWrongCrc = 7, kWrongSize = 8 };

struct CombineRequest {
  std::string input;  // the first part, or the description
  std::string folder;
};

ToolResult CombineFiles(const CombineRequest& request, OperationHost& host, Progress& progress);

}  // namespace tools
