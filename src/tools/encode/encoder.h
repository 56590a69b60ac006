// Writes a file as text: as one file, or as a numbered set.
#pragma once

#include <limits>

#include "tools/file_tool.h"

namespace tools {

enum class Encoding { Mime, Uue, Xxe };  // in the order of the dialog

constexpr int kNoLineLimit = std::numeric_limits<int>::max();

struct EncodeRequest {
  std::string input, folder;
  Encoding encoding = Encoding::Mime;
  int linesPerFile = kNoLineLimit;  // at least 10 are written
};

int EncodedLineLength(Encoding encoding);  // of a full line, with its line end

ToolResult EncodeFile(const EncodeRequest& request, OperationHost& host, Progress& progress);

}  // namespace tools
