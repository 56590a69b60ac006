#include "archives/decoders/input.h"

#include "platform/files/file.h"

#include <algorithm>

namespace archives {

namespace {
constexpr std::size_t kKept = 8;               // what a bit reader may give back
constexpr std::size_t kFirstPiece = 16 << 10;  // enough for whoever wants a header only
}  // namespace

Input::Input(Source source, std::int64_t size, Sink& watcher)
    : source_(std::move(source)), size_(size), watcher_(watcher) {
  std::memset(buffer_.Bytes(), 0, kKept);
  next = end = buffer_.Bytes() + kKept;
}

Input::Input(const File& file, std::int64_t position, std::int64_t size, Sink& watcher)
    : Input(
          [&file, position](char* to, std::size_t count, std::size_t& done) mutable {
            if (file.ReadAt(position, to, count, done) != 0) return Result::CannotRead;
            position += done;
            return Result::Ok;
          },
          size, watcher) {}

bool Input::Fill() {
  if (read_ >= size_ || failure_ != Result::Ok || (read_ > 0 && Report() != Result::Ok)) return false;
  const std::size_t kept = kKept + (end - next);
  std::memmove(buffer_.Bytes(), next - kKept, kept);
  const std::size_t wanted = std::min<std::int64_t>(size_ - read_, read_ ? Buffer::kPiece : kFirstPiece);
  std::size_t done = 0;
  failure_ = source_(buffer_.Chars() + kept, wanted, done);
  if (failure_ == Result::Ok && done < wanted) failure_ = Result::CannotRead;
  read_ += done;
  next = buffer_.Bytes() + kKept;
  end = buffer_.Bytes() + kept + done;
  return done > 0;
}

Result Input::Report() {
  const Result answer = watcher_.Reached(Used(), size_);
  if (answer != Result::Ok) failure_ = answer;
  return answer;
}

Result Input::PassAll(Sink& sink) {
  while (next < end || Fill()) {
    const std::string_view bytes(reinterpret_cast<const char*>(next), end - next);
    next = end;
    if (const Result result = sink.Write(bytes); result != Result::Ok) return result;
  }
  return Failure(Result::Ok);
}

}  // namespace archives
