#include "archives/sink.h"

#include "archives/decoders/input.h"
#include "foundation/files/checksums.h"
#include "platform/files/file.h"

namespace archives {

Result Sink::Copy(File& from, std::int64_t position, std::int64_t count) {
  return PassRange(from, position, count, *this);
}

Result StringSink::Write(std::string_view bytes) {
  if (bytes.size() > most_ - text.size()) return Result::CannotWrite;
  text += bytes;
  return Result::Ok;
}

Result CheckedSink::Write(std::string_view bytes) {
  count_ += bytes.size();
  if (size_ >= 0 && count_ > size_) return Result::Damaged;
  crc_ = Crc32(bytes, crc_);
  return next_.Write(bytes);
}

Result CheckedSink::Verdict(Result decoded, std::uint32_t crc) const {
  if (decoded != Result::Ok) return decoded;
  if (crc_ != crc) return Result::BadCrc;
  return size_ < 0 || count_ == size_ ? Result::Ok : Result::Damaged;
}

Result PassRange(const File& from, std::int64_t position, std::int64_t count, Sink& sink) {
  return Input(from, position, count, sink).PassAll(sink);
}

Result PassFile(std::string_view path, Sink& sink) {
  File file;
  Entry entry;
  if (file.OpenListed(path, entry) != 0) return Result::CannotRead;
  return sink.Copy(file, 0, static_cast<std::int64_t>(entry.size));
}

}  // namespace archives
