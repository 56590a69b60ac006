// The bytes that a viewer shows, read by position through a small cache. No file is held open, so others may
// write and delete it meanwhile.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/files/new_file.h"

namespace viewer {

using Position = std::int64_t;

struct Range {
  Position begin = 0, end = 0;  // without `end`
  bool Empty() const { return begin >= end; }
  bool Meets(Position at, Position length) const { return !Empty() && at < end && at + length > begin; }
  bool operator==(const Range&) const = default;
};

// Where the bytes lie: in a file, or in memory. A copy may go to any thread.
struct Source {
  std::string path = {};
  std::shared_ptr<const std::string> text = {};  // the bytes themselves, in place of `path`
  std::shared_ptr<TempFile> temporary = {};  // deletes the file at `path` with the last source that has it

  static Source OfText(std::string text);
};

// A source, open for as long as this lives.
class SourceReader {
 public:
  explicit SourceReader(const Source& source);
  // Fewer than `count` at the end, and after an error.
  std::size_t Read(Position at, char* to, std::size_t count);
  std::string Read(Position at, std::size_t count);
  Position Size() const;  // as the file system tells it: files in /proc claim to be empty
  IoError Error() const { return error_; }

 private:
  std::shared_ptr<const std::string> text_;
  File file_;
  IoError error_ = 0;
};

class Contents {
 public:
  static constexpr std::size_t kMostAtOnce = 32 << 10;

  struct Block {
    Position start = 0, sizeOfAll = 0;
    std::string bytes = {};
    IoError error = 0;
  };
  // Runs a read that may take long, in a worker. std::nullopt: the user gave up waiting for it.
  using Fetch = std::function<std::optional<Block>(std::function<Block()> read)>;

  explicit Contents(Source source);  // reads its beginning
  void FetchThrough(Fetch fetch) { fetch_ = std::move(fetch); }

  const Source& From() const { return source_; }
  Position Size() const { return size_; }  // as the last read found it
  // `count` is at most kMostAtOnce; fewer come only at the end. Valid until the next call.
  std::string_view Bytes(Position at, std::size_t count);
  void MeasureAgain();  // for a file that may have grown

  // After a failed read the contents are "...". The error is given once.
  IoError TakeError() { return std::exchange(error_, 0); }

 private:
  void ReadAround(Position at);

  Source source_;
  Fetch fetch_;
  std::list<Block> blocks_;  // the one used last comes first
  Position size_ = 0;
  IoError error_ = 0;
};

}  // namespace viewer
