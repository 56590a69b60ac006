// Makes a comparison of two paths, or tells why there is none.
#pragma once

#include <memory>

#include "foundation/files/compare_files.h"
#include "tools/compare/compared_line.h"
#include "tools/compare/comparison.h"

namespace tools {

struct ComparedFile {
  std::string path = {};
  std::string origin = {};  // of a copy: the path in its archive or plug-in, which the user knows it by
  const std::string& Name() const { return origin.empty() ? path : origin; }
};

struct ComparedBytes {
  FilesCompared result = FilesCompared::Equal;
  ContentMarks marks;
};

struct CompareRequest {
  BySide<std::string> paths;
  bool binary = false, utf16 = false;
  TextRules rules = {};
  std::optional<ComparedBytes> known = {};  // when the bytes were compared already
};

struct CompareResult {
  enum Outcome {
    Different,
    Identical,
    Stopped,
    LeftMissing,
    RightMissing,
    LeftDenied,
    RightDenied,
    TooLarge,
    ReadError
  } outcome = Stopped;
  std::shared_ptr<const Comparison> comparison = {};  // of Different
};

CompareResult CompareFiles(const CompareRequest& request, const std::stop_token& stop);

// Compared with an earlier one, it shows whether a file has changed.
struct FileStamp {
  std::uint64_t size = 0, inode = 0;
  std::int64_t time = 0;
  bool operator==(const FileStamp&) const = default;
};
BySide<FileStamp> GetFileStamps(const BySide<std::string>& paths);

}  // namespace tools
