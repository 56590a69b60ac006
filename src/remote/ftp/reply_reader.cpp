#include "remote/ftp/reply_reader.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "foundation/text/short_text.h"
#include "platform/ascii.h"

namespace remote {
namespace {

constexpr std::size_t kLongestLine = 64 << 10;
constexpr char kDigits[] = "0123456789";
constexpr auto npos = std::string_view::npos;

// The number at the start of `text`, which loses it.
std::optional<std::uint64_t> TakeNumber(std::string_view& text) {
  std::int64_t value;
  if (text.empty() || !IsDigit(text[0])) return std::nullopt;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc()) return std::nullopt;
  text.remove_prefix(end - text.data());
  return value;
}

std::size_t StartOfDigitsBefore(std::string_view text, std::size_t end) {
  return text.substr(0, end).find_last_not_of(kDigits) + 1;
}

// Some servers send the byte FF twice, as Telnet wants it.
std::string WithoutTelnetEscapes(std::string_view line) {
  std::string text(line);
  for (std::size_t at = 0; (at = text.find("\xFF\xFF", at)) != npos; ++at) text.erase(at, 1);
  return text;
}

// A quote that is doubled belongs to the name.
std::string Quoted(std::string_view line, char quote) {
  std::string text;
  for (std::size_t at = line.find(quote) + 1; at < line.size(); ++at) {
    if (line[at] == quote && (++at == line.size() || line[at] != quote)) break;
    text += line[at];
  }
  return text;
}

}  // namespace

void ReplyReader::Add(std::string_view bytes) {
  buffer_.erase(0, std::exchange(at_, 0));
  buffer_ += bytes;
}

bool ReplyReader::Overflown() const {
  return buffer_.size() - at_ > kLongestLine;
}

Reply ReplyReader::Next(const std::function<void(std::string_view line)>& seen) {
  for (std::size_t end; (end = buffer_.find_first_of("\r\n", at_)) != npos && end - at_ <= kLongestLine;) {
    const std::string_view line = std::string_view(buffer_).substr(at_, end - at_);
    at_ = end + 1;
    if (line.empty()) continue;
    seen(line);
    if (const int code = CodeThatEnds(line)) return {code, WithoutTelnetEscapes(line)};
  }
  return {};
}

int ReplyReader::CodeThatEnds(std::string_view line) {
  const std::size_t digits = std::min(line.find_first_not_of(kDigits), line.size());
  if (digits < 3 || line[0] == '0') return 0;
  const int code = (line[0] - '0') * 100 + (line[1] - '0') * 10 + (line[2] - '0');
  const std::string_view rest = line.substr(digits);
  const bool last = rest.empty() || rest[0] == ' ';
  if (open_) return last && digits == 3 && code == open_ ? std::exchange(open_, 0) : 0;
  if (digits == 3 && rest.starts_with('-')) open_ = code;
  if (digits > 3 && line[0] == '1' && rest.starts_with(" NOOP")) return kCommandOk;
  return last && (digits == 3 || !rest.empty()) ? code : 0;
}

std::optional<Endpoint> ParsePasvReply(std::string_view line) {
  const std::size_t comma = line.find(',');
  if (comma == npos) return std::nullopt;
  line.remove_prefix(StartOfDigitsBefore(line, line.substr(0, comma).find_last_not_of(' ') + 1));
  std::uint64_t bytes = 0;
  for (int i = 0; i < 6; ++i) {
    line = Trimmed(line);
    const auto byte = TakeNumber(line);
    line = Trimmed(line);
    if (!byte || *byte > 255 || (i < 5 && !line.starts_with(','))) return std::nullopt;
    line.remove_prefix(i < 5);
    bytes = bytes << 8 | *byte;
  }
  return Endpoint{static_cast<IpAddress>(bytes >> 16), static_cast<std::uint16_t>(bytes)};
}

std::string PortArgument(Endpoint endpoint) {
  return ReplaceChar(IpAddressText(endpoint.address), '.', ",") + "," + std::to_string(endpoint.port >> 8) +
         "," + std::to_string(endpoint.port & 255);
}

std::uint64_t ReplyByteCount(std::string_view line) {
  // Not from a name that the reply repeats: "150 Opening 100 bytes.txt".
  const std::size_t word = LowerAscii(line).rfind(" bytes");
  if (word == npos) return 0;
  const std::size_t start = StartOfDigitsBefore(line, word);
  std::string_view number = line.substr(start);
  const bool apart =
      line.substr(word + 6).find_first_not_of(").") == npos || line.substr(word + 6).starts_with(" to ");
  return start > 0 && apart ? TakeNumber(number).value_or(0) : 0;
}

std::optional<std::uint64_t> ParseSizeReply(std::string_view line) {
  line = Trimmed(line.substr(std::min<std::size_t>(3, line.size())));
  const auto size = TakeNumber(line);
  return line.empty() || line[0] == ' ' ? size : std::nullopt;
}

bool TellsOfMissingEntries(std::string_view line) {
  constexpr std::string_view kWords[] = {"truncated", "failed to ", "unable to ", "permission denied",
                                         "incomplete"};
  const std::string text = LowerAscii(line);
  return std::ranges::any_of(kWords, [&](std::string_view word) { return text.find(word) != text.npos; });
}

std::string FactOf(std::string_view line, std::string_view fact) {
  for (const std::string_view each : Split(Trimmed(line.substr(0, line.find("; "))), ';'))
    if (StartsWithNoCase(each, fact) && each.substr(fact.size()).starts_with('='))
      return std::string(each.substr(fact.size() + 1));
  return "";
}

bool FactsTellOfLink(std::string_view line) {
  constexpr std::string_view kOfFilesOnly = "arw";
  bool isFolder = false, likeFile = false;
  for (const std::string_view each : Split(Trimmed(line.substr(0, line.find("; "))), ';')) {
    const std::string fact = LowerAscii(each);
    isFolder |= fact == "type=dir";
    likeFile |= fact.starts_with("perm=") && fact.find_first_of(kOfFilesOnly, 5) != npos;
  }
  return isFolder && likeFile;
}

std::string ParsePwdReply(std::string_view line, bool vms) {
  if (line.size() < 5) return "";
  if (line[4] == '/') {  // unquoted: the path alone, or "... is the current directory"
    const std::string_view rest = Trimmed(line.substr(4));
    const bool sentence = LowerAscii(rest).find(" directory") != npos;
    return std::string(sentence ? rest.substr(0, rest.rfind(" is ")) : rest);
  }
  if (line.find('"') != npos) return Quoted(line, '"');
  if (const std::size_t bracket = line.find('['); vms && bracket != npos) {
    line.remove_prefix(line.rfind(' ', bracket) + 1);
    return std::string(line.substr(0, line.find(' ')));
  }
  if (std::ranges::count(line, '\'') >= 2) return Quoted(line, '\'');
  return std::string(StrAfterLast(line.substr(4), ' '));
}

std::string ParsePlainQuotes(std::string_view line) {
  if (std::ranges::count(line, '"') < 3) return "";
  const std::size_t start = line.find('"') + 1;
  return std::string(line.substr(start, line.rfind('"') - start));
}

std::string ParseCwdReply(std::string_view line) {
  if (std::ranges::count(line, '"') != 2) return "";
  const std::string directory = Quoted(line, '"');
  // Some servers only repeat the argument, which may be a relative path.
  const bool full =
      directory.starts_with('/') || directory.starts_with('\\') ||
      (directory.size() > 2 && directory[1] == ':' && (directory[2] == '/' || directory[2] == '\\'));
  return full ? directory : "";
}

}  // namespace remote
