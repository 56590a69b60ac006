#include "tools/encode/line_reader.h"

#include <algorithm>
#include <utility>

#include "platform/ascii.h"

namespace tools {

namespace {

PartFinder FinderFor(const std::string& path) {
  if (!path.empty() && IsDigit(path.back())) return PartFinder({Counting::AtEnd, Counting::BeforeDot});
  return PartFinder({Counting::BeforeDot, Counting::AtEnd});
}

}  // namespace

LineReader::LineReader(const std::string& path, Progress& progress)
    : progress_(progress), finder_(FinderFor(path)) {
  if (!Open(path)) code_ = kNoInput;
}

bool LineReader::Open(const std::string& path) {
  paths_.push_back(path);
  file_ = File();
  done_ = 0;
  secondHalf_ = 0;
  return file_.Open(path, Access::Read) == 0 && file_.Stat(opened_) == 0;
}

bool LineReader::OpenNextFile() {
  const auto next = finder_.Next(Path());
  return next && Open(*next);
}

bool LineReader::IsOfSet(const std::string& path) const {
  const auto same = [&](const std::string& each) { return SameFile(each, path); };
  if (std::ranges::any_of(paths_, same)) return true;
  PartFinder finder = finder_;
  for (auto next = finder.Next(Path()); next; next = finder.Next(*next))
    if (same(*next)) return true;
  return false;
}

bool LineReader::Fill() {
  if (!progress_.GoOn()) code_ = kStopped;
  if (code_) return false;
  buffer_.erase(0, std::exchange(at_, 0));
  const std::size_t kept = buffer_.size();
  buffer_.resize(kept + kBlockSize);
  std::size_t count = 0;
  if (file_.Read(buffer_.data() + kept, kBlockSize, count) != 0 || SavedSince(Path(), opened_))
    code_ = kReadError;
  buffer_.resize(kept + count);
  ShowPercent(progress_, done_ += count, file_.OpenedSize());
  return !code_ && count > 0;
}

std::optional<std::string_view> LineReader::Next() {
  if (at_ == buffer_.size() && !Fill()) return std::nullopt;
  if (secondHalf_ && buffer_[at_] == std::exchange(secondHalf_, 0)) ++at_;
  std::size_t length = 0;
  do {
    const auto begin = buffer_.begin() + at_;
    length =
        std::find_if(begin + length, buffer_.end(), [](char c) { return c == '\r' || c == '\n'; }) - begin;
  } while (at_ + length == buffer_.size() && Fill());
  const std::string_view line(buffer_.data() + at_, length);
  at_ += length;
  const bool ended = at_ < buffer_.size();
  if (code_ || (!ended && line.empty())) return std::nullopt;
  if (ended) secondHalf_ = buffer_[at_++] == '\r' ? '\n' : '\r';
  return line;
}

}  // namespace tools
