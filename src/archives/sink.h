// Where the data of an entry go: into a file, a text search, or nowhere. Decoders know no path and no window.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "archives/archive_entry.h"
#include "platform/files/file.h"

namespace archives {

// An answer other than Ok ends the decoding, which then has that result. The base class drops the data:
// testing uses it as it is.
class Sink {
 public:
  virtual ~Sink() = default;
  virtual Result Write(std::string_view /*bytes*/) { return Result::Ok; }
  // Stored data that need no check. Moves the position of `from`.
  virtual Result Copy(File& from, std::int64_t position, std::int64_t count);
  // How far the entry is, in any unit. Called for each large piece; the place to pause and to cancel.
  virtual Result Reached(std::int64_t /*done*/, std::int64_t /*whole*/) { return Result::Ok; }
  // The same while data in front of the entry are decoded.
  virtual Result Seeking() { return Reached(0, 1); }
  // False lets a plug-in test the entry by itself, and hand nothing on.
  virtual bool Keeps() const { return true; }
  // Drops what it got, as another decoder gives the data again from the beginning. False: it cannot, such as
  // a text search that may have reported a match. It then gets data only after their checksum was verified.
  virtual bool StartAnew() { return false; }
};

// Keeps up to `most` bytes; more is CannotWrite.
class StringSink : public Sink {
 public:
  explicit StringSink(std::size_t most) : most_(most) {}
  Result Write(std::string_view bytes) override;
  bool StartAnew() override { return text.clear(), true; }
  std::string text;

 private:
  std::size_t most_;
};

// Passes the data on and sums up their CRC-32. More than `size` bytes, when that is known, are Damaged.
class CheckedSink : public Sink {
 public:
  CheckedSink(Sink& next, std::int64_t size) : next_(next), size_(size) {}
  Result Write(std::string_view bytes) override;
  Result Reached(std::int64_t done, std::int64_t whole) override { return next_.Reached(done, whole); }
  Result Seeking() override { return next_.Seeking(); }
  std::uint32_t Crc() const { return crc_; }
  std::int64_t Count() const { return count_; }
  // What the entry comes to, when its decoder has answered `decoded`.
  Result Verdict(Result decoded, std::uint32_t crc) const;

 private:
  Sink& next_;
  const std::int64_t size_;
  std::int64_t count_ = 0;
  std::uint32_t crc_ = 0;
};

// Reads that range into the sink. May be called from several threads for one file.
Result PassRange(const File& from, std::int64_t position, std::int64_t count, Sink& sink);
// For unpackers that write files of their own into a work folder (plug-ins, programs). Reads through no link.
Result PassFile(std::string_view path, Sink& sink);

}  // namespace archives
