#include "foundation/language_file.h"

#include <algorithm>
#include <array>
#include <optional>

#include "foundation/text/number_text.h"
#include "platform/ascii.h"

namespace {

constexpr std::string_view kDigits = "0123456789";
constexpr std::size_t kLongestNumber = 6;
constexpr int kNoNumber = 32767;

// The offset from which the former versions searched for a number. They read the numbers of three lines, at a
// quarter, half and three quarters of the file, to choose the part to search. What they did not find stays
// hidden, so that a translation shows the same texts as ever.
class SearchStarts {
 public:
  explicit SearchStarts(std::string_view file) {
    std::size_t quarter = file.size() / 4;
    parts_ = {PartAfter(file, quarter), PartAfter(file, file.size() / 2), PartAfter(file, quarter * 3)};
  }
  std::size_t For(int id) const {
    if (id < parts_[0].id) return 0;
    if (id <= parts_[1].id) return parts_[0].start;
    return id <= parts_[2].id ? parts_[1].start : parts_[2].start;
  }

 private:
  struct Part {
    std::size_t start = 0;
    int id = kNoNumber;
  };
  static Part PartAfter(std::string_view file, std::size_t position) {
    std::size_t start = file.find('\r', position);
    if (start == file.npos) return {};
    ++start;
    if (start < file.size() && file[start] == '\n') ++start;
    std::size_t equals = file.find('=', start);
    if (equals == file.npos) return {};
    std::string_view id = file.substr(start, equals - start);
    id.remove_prefix(std::min(id.find_first_not_of(' '), id.size()));
    bool valid = !id.empty() && id.size() <= 9 && id.find_first_not_of(kDigits) == id.npos;
    return {start, valid ? WholeNumber<int>(id).value_or(0) : kNoNumber};
  }
  std::array<Part, 3> parts_;
};

bool BeginsLine(std::string_view file, std::size_t position) {
  while (position > 0 && (file[position - 1] == ' ' || file[position - 1] == '\t')) --position;
  return position == 0 || file[position - 1] == '\r' || file[position - 1] == '\n';
}

std::string_view TextAfter(std::string_view file, std::size_t equals) {
  std::string_view text = file.substr(equals + 1);
  text = text.substr(0, text.find('\r'));
  if (text.starts_with('"')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  if (text.ends_with('"')) text.remove_suffix(1);
  return text;
}

// Old files end their lines with CR LF; a file made here may have line feeds alone.
std::string WithCarriageReturns(std::string_view file) {
  std::string result;
  result.reserve(file.size() + file.size() / 16);
  for (char c : file) {
    if (c == '\n') result += '\r';
    result += c;
  }
  return result;
}

}  // namespace

std::string DecodeLanguageEscapes(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '\\' || i + 1 == text.size()) {
      result += text[i];
      continue;
    }
    char next = text[i + 1];
    constexpr std::string_view kNames = "nNrRtT\\", kMeanings = "\n\n\r\r\t\t\\";
    if (auto known = kNames.find(next); known != kNames.npos) {
      result += kMeanings[known];
      ++i;
    } else if (IsDigit(next) && i + 3 < text.size()) {
      result += static_cast<char>((next - '0') * 64 + (text[i + 2] - '0') * 8 + (text[i + 3] - '0'));
      i += 3;
    } else {
      result += '\\';
    }
  }
  return result;
}

// Finds in one pass over all equals signs what the former versions found by searching for "NUMBER=", once for
// each number. Their search began at SearchStarts::For and ended at the first match. At the beginning of a
// line that was the text; behind another digit the number counted as missing; elsewhere they went on.
LanguageFile::LanguageFile(std::string_view file) {
  std::string converted;
  if (file.find('\r') == file.npos) file = converted = WithCarriageReturns(file);
  rightToLeft_ = file.find("righttoleft") != file.npos;
  SearchStarts starts(file);
  std::unordered_map<int, std::optional<std::string_view>> found;
  for (std::size_t equals = file.find('='); equals != file.npos; equals = file.find('=', equals + 1)) {
    for (std::size_t length = 1; length <= std::min(equals, kLongestNumber); ++length) {
      std::size_t start = equals - length;
      if (!IsDigit(file[start])) break;
      if (file[start] == '0' && length > 1) continue;
      int id = WholeNumber<int>(file.substr(start, length)).value_or(0);
      if (start < starts.For(id)) continue;
      if (start > 0 && IsDigit(file[start - 1]))
        found.try_emplace(id, std::nullopt);
      else if (BeginsLine(file, start))
        found.try_emplace(id, TextAfter(file, equals));
    }
  }
  for (auto& [id, text] : found)
    if (text) texts_.emplace(id, DecodeLanguageEscapes(*text));
}
