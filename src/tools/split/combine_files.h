// Joins files whose names count upwards, and checks the result against their description.
#pragma once

#include "tools/file_tool.h"

namespace tools {

// Beside the ToolCodes.
enum CombineCode : int {
  kJoinedUnchecked = -1,  // there is no description file to check with
  kWrongCrc = 7,          // the joined file is kept, but replaces none
  kWrongSize = 8,         // the same
};

struct CombineRequest {
  std::string input;  // the first part, or the description
  std::string folder;
};

ToolResult CombineFiles(const CombineRequest& request, OperationHost& host, Progress& progress);

}  // namespace tools
