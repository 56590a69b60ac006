#include "remote/http/http_answer.h"

#include <algorithm>

#include "foundation/text/dos_time.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"

namespace remote {
namespace {

constexpr std::string_view kVersion = "HTTP/1.";
constexpr std::size_t kLongestLine = 64 << 10;

// All of the text.
std::optional<std::uint64_t> Number(std::string_view text, int base = 10) {
  const auto number = WholeNumber<std::int64_t>(Trimmed(text), base);
  return number && *number >= 0 ? std::optional<std::uint64_t>(*number) : std::nullopt;
}

// "Sat, 26 Dec 2026 21:00:00 GMT". 0: no such date.
FileTime ReadDate(std::string_view text) {
  constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
  constexpr std::size_t kLength = 25;
  if (text.size() < kLength) return 0;
  const std::size_t month = 101 + kMonths.find(text.substr(8, 3)) / 3;
  std::string digits = std::string(text.substr(12, 4)) + std::to_string(month).substr(1);
  for (const std::size_t at : {5, 17, 20, 23}) digits += text.substr(at, 2);
  return FileTimeOfDigits(digits).value_or(0);
}

}  // namespace

void HttpAnswerReader::Add(std::string_view bytes) {
  buffer_ += bytes;
  if (state_ != State::Reading) return;
  const std::string_view beginning = std::string_view(buffer_).substr(0, kVersion.size());
  if (!begun_ && !StartsWithNoCase(kVersion, beginning)) state_ = State::Complete;
  std::size_t at = 0;
  for (std::size_t end; state_ == State::Reading && (end = buffer_.find('\n', at)) != buffer_.npos;
       at = end + 1) {
    begun_ = true;
    if (end - at > kLongestLine)
      state_ = State::Malformed;
    else
      TakeLine(Trimmed(std::string_view(buffer_).substr(at, end - at)));
  }
  buffer_.erase(0, at);
  if (state_ == State::Reading && buffer_.size() > kLongestLine) state_ = State::Malformed;
}

void HttpAnswerReader::TakeLine(std::string_view line) {
  if (!header_.status) {
    const auto status =
        StartsWithNoCase(line, kVersion) && line.size() >= 12 ? Number(line.substr(9, 4)) : std::nullopt;
    if (status && *status >= 100 && *status <= 999)
      header_ = {.status = static_cast<int>(*status), .statusLine = std::string(line)};
    else if (!line.empty())
      state_ = State::Malformed;
  } else if (line.empty()) {
    if (header_.status < 200)
      header_ = {};
    else
      state_ = State::Complete;
  } else if (const std::size_t colon = line.find(':'); colon != line.npos) {
    TakeField(LowerAscii(line.substr(0, colon)), Trimmed(line.substr(colon + 1)));
  }
}

void HttpAnswerReader::TakeField(std::string_view name, std::string_view value) {
  if (name == "location") {
    header_.location = value;
  } else if (name == "etag" || name == "last-modified") {
    if (name != "etag") header_.modified = ReadDate(value);
    if (name == "etag" || header_.version.empty()) header_.version = value;
  } else if (name == "content-length") {
    header_.length = Number(value);
  } else if (name == "transfer-encoding") {
    header_.chunked = LowerAscii(value).ends_with("chunked");
  } else if (name == "content-range") {  // bytes 5120-9999/10000
    header_.hasRange = true;
    const std::string_view start = value.substr(0, value.find('-'));
    header_.rangeStart = Number(start.substr(start.find_first_of(" =") + 1));
    header_.rangeTotal = Number(StrAfterLast(value, '/'));
  }
}

std::string_view ChunkDecoder::Next(std::string_view& bytes) {
  if (state_ == State::Data) {
    const std::string_view data = bytes.substr(0, std::min<std::uint64_t>(left_, bytes.size()));
    bytes.remove_prefix(data.size());
    if ((left_ -= data.size()) == 0) state_ = State::DataEnd;
    return data;
  }
  if (Complete() || Malformed()) return bytes = {};
  const std::size_t end = bytes.find('\n');
  line_ += bytes.substr(0, end);
  bytes.remove_prefix(end == bytes.npos ? bytes.size() : end + 1);
  if (line_.size() > kLongestLine)
    state_ = State::Malformed;
  else if (end != bytes.npos)
    TakeLine();
  return {};
}

void ChunkDecoder::TakeLine() {
  if (state_ == State::DataEnd) {
    state_ = Trimmed(line_).empty() ? State::Size : State::Malformed;
  } else {
    const auto size = Number(std::string_view(line_).substr(0, line_.find(';')), 16);
    left_ = size.value_or(0);
    state_ = !size ? State::Malformed : left_ ? State::Data : State::Complete;
  }
  line_.clear();
}

}  // namespace remote
