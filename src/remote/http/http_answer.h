// Reads an HTTP answer from bytes in pieces of any size.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/entry.h"

namespace remote {

struct HttpHeader {
  int status = 0;  // 0: the answer has no header
  std::string statusLine, location;
  std::string version;  // another version of the file has another text, where the server tells
  std::optional<std::uint64_t> length, rangeStart, rangeTotal;
  FileTime modified = 0;  // 0: not told
  bool hasRange = false, chunked = false;
};

// Passes over interim answers (1xx).
class HttpAnswerReader {
 public:
  enum class State { Reading, Complete, Malformed };
  void Add(std::string_view bytes);
  State Now() const { return state_; }
  const HttpHeader& Header() const { return header_; }
  const std::string& Rest() const { return buffer_; }  // once complete: the beginning of the body

 private:
  void TakeLine(std::string_view line);
  void TakeField(std::string_view name, std::string_view value);
  State state_ = State::Reading;
  HttpHeader header_;
  std::string buffer_;
  bool begun_ = false;
};

// Takes the framing off a body that comes in chunks.
class ChunkDecoder {
 public:
  // The next data in `bytes`, which loses what was read. Call it until `bytes` is empty.
  std::string_view Next(std::string_view& bytes);
  bool Complete() const { return state_ == State::Complete; }
  bool Malformed() const { return state_ == State::Malformed; }

 private:
  enum class State { Size, Data, DataEnd, Complete, Malformed };
  void TakeLine();
  State state_ = State::Size;
  std::string line_;
  std::uint64_t left_ = 0;
};

}  // namespace remote
