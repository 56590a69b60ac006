// The files that a decoder writes, one after the other: asks about their names, and keeps what was wrong with
// them.
//
//   if (files.Open(name, kind)) files.Write(bytes), files.Close();
//   return files.Finish();
#pragma once

#include "tools/encode/line_reader.h"

namespace tools {

// Follow the ToolCodes.
enum DecodeCode : int {
  kNothingDecoded = 7,
  kWrongChecksum = 8,
  kPartMissing = 9,  // the set ends before the file does
  kIllegalCharacters = 10,
};

class DecodedFiles {
 public:
  DecodedFiles(std::string folder, const LineReader& input, OperationHost& host, Progress& progress)
      : folder_(std::move(folder)), input_(input), host_(host), progress_(progress) {}

  // For a file whose data bring no name.
  struct Kind {
    const char *title, *stem, *extension;
  };
  bool Open(std::string_view name, const Kind& kind);  // false: this file is skipped
  bool IsOpen() const { return open_; }
  void Write(std::string_view bytes);
  // The file gets its name with the next one or at the end: a line with its checksum may still follow.
  void Close() { open_ = false; }
  void Complain(DecodeCode code);  // about the last file

  bool MustStop() const { return writeFailed_ || complaint_ == kWrongChecksum; }
  ToolResult Finish();  // a file that is still open is dropped

 private:
  bool CreateNumbered(const Kind& kind);
  void CommitLast();

  std::string folder_;
  const LineReader& input_;
  OperationHost& host_;
  Progress& progress_;
  std::optional<OutputFile> file_;
  std::set<std::string> folders_;
  SeenFolders known_;
  bool open_ = false, damaged_ = false, writeFailed_ = false;
  int complaint_ = 0;
};

}  // namespace tools
