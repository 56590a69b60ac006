// The lines of a text file, of any length, and on request those of the next file of its numbered set.
#pragma once

#include "tools/file_tool.h"
#include "tools/part_names.h"

namespace tools {

class LineReader {
 public:
  LineReader(const std::string& path, Progress& progress);

  // Valid until the next call. std::nullopt: this file has ended, or Code() is no longer kSucceeded.
  std::optional<std::string_view> Next();
  bool OpenNextFile();

  int Code() const { return code_; }  // a ToolCode
  const std::string& Path() const { return paths_.back(); }
  bool IsOfSet(const std::string& path) const;  // a file that was read or may follow

 private:
  bool Open(const std::string& path);
  bool Fill();

  Progress& progress_;
  PartFinder finder_;
  std::vector<std::string> paths_;
  File file_;
  Entry opened_;
  std::string buffer_;
  std::size_t at_ = 0;
  std::uint64_t done_ = 0;
  char secondHalf_ = 0;  // after a CR the LF that would belong to it, and the reverse
  int code_ = kSucceeded;
};

}  // namespace tools
