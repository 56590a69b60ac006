// Takes the files out of a mail or an article, or out of a numbered set of them: UUE, XXE, MIME, BinHex,
// yEnc.
#pragma once

#include "tools/encode/decoded_files.h"

namespace tools {

struct DecodeRequest {
  std::string input, folder;
};

ToolResult DecodeFile(const DecodeRequest& request, OperationHost& host,
                      Progress& progress);  // with DecodeCode

}  // namespace tools
