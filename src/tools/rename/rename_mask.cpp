#include "tools/rename/rename_mask.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr int kWidestCounter = 255;

bool IsOneOf(char c, std::string_view characters) {
  return characters.find(c) != characters.npos;
}

bool Skip(std::string_view& text, char c) {
  if (!text.starts_with(c)) return false;
  text.remove_prefix(1);
  return true;
}

// Takes the digits away. Too many of them give `most`.
std::optional<std::int64_t> ReadDigits(std::string_view& text, std::int64_t most = 999'999'999) {
  if (text.empty() || !IsDigit(text[0])) return std::nullopt;
  std::int64_t number = most;
  text.remove_prefix(std::from_chars(text.data(), text.data() + text.size(), number).ptr - text.data());
  return std::min(number, most);
}

std::int64_t ReadSigned(std::string_view& text, std::int64_t most = 999'999'999) {
  const bool negative = Skip(text, '-');
  if (!negative) Skip(text, '+');
  const auto number = ReadDigits(text, most);
  return !number ? 1 : negative ? -*number : *number;
}

constexpr std::int64_t kHighestStart = 999'999'999'999'999'999;

Counter ReadCounter(std::string_view& mask) {
  Counter counter;
  for (; !mask.empty() && IsLetter(mask[0]); mask.remove_prefix(1)) counter.letters += mask[0];
  if (counter.letters.empty() && !mask.starts_with('+')) counter.start = ReadSigned(mask, kHighestStart);
  if (mask.starts_with('+') || mask.starts_with('-')) counter.step = static_cast<int>(ReadSigned(mask));
  if (Skip(mask, ':')) counter.width = static_cast<int>(ReadDigits(mask).value_or(1));
  return counter;
}

char FirstLetterLike(char letter) {
  return letter <= 'Z' ? 'A' : 'a';
}

std::string Padded(std::int64_t number, int width) {
  std::string text = std::to_string(number);
  if (std::ssize(text) < width) text.insert(number < 0, width - text.size(), '0');
  return text;
}

// A folder right below the root has no parent but the root, which has no name.
std::string_view LevelAbove(std::string_view path, int levels) {
  for (; levels > 0; --levels) path = path.substr(0, path.rfind('/'));
  const std::size_t slash = path.rfind('/');
  return slash == path.npos ? std::string_view() : path.substr(slash + 1);
}

std::string DateText(char placeholder, DosTime date) {
  const TDosTimeRec time = UnpackDosTime(date);
  switch (placeholder) {
    case 'Y':
      return Padded(time.Year, 4);
    case 'M':
      return Padded(time.Month, 2);
    case 'D':
      return Padded(time.Day, 2);
    case 'h':
      return Padded(time.Hour, 2);
    case 'm':
      return Padded(time.Min, 2);
    case 's':
      return Padded(time.Sec, 2);
    case 'd':
      return ReplaceChar(FormatDosDate(date, true), '/', "-");
    default:
      return Padded(time.Hour, 2) + "." + Padded(time.Min, 2) + "." + Padded(time.Sec, 2);
  }
}

}  // namespace

Counter Counter::FromFields(std::string_view start, std::string_view step, int width) {
  start = Trimmed(start);
  step = Trimmed(step);
  Counter counter{.step = static_cast<int>(ReadSigned(step)), .width = width};
  if (!start.empty() && std::ranges::all_of(start, IsLetter))
    counter.letters =
        std::string(std::max<std::ptrdiff_t>(width - std::ssize(start), 0), FirstLetterLike(start[0]))
            .append(start);
  else
    counter.start = ReadSigned(start, kHighestStart);
  return counter;
}

std::string Counter::Text(int index) const {
  std::int64_t offset = std::int64_t{index} * step;
  if (letters.empty()) return Padded(start + offset, width);
  std::string text = letters;
  for (std::size_t behind = 0; offset > 0; offset /= 26, ++behind) {
    if (behind == text.size()) text.insert(0, 1, FirstLetterLike(text[0]));
    char& letter = text[text.size() - 1 - behind];
    const char first = FirstLetterLike(letter);
    letter = static_cast<char>(first + (letter - first + offset) % 26);
  }
  return text;
}

RenameMask::RenameMask(std::string_view mask, const Counter& counter) {
  for (bool inside = false; valid_ && !mask.empty();)
    valid_ = inside ? ReadInside(mask, inside, counter) : ReadOutside(mask, inside);
}

bool RenameMask::ReadOutside(std::string_view& mask, bool& inside) {
  if ((inside = Skip(mask, '['))) return true;
  if (Skip(mask, ']') && !mask.starts_with(']')) return false;
  if (IsOneOf(mask[0], "/\\")) return false;
  std::size_t length = 0;
  NextCharacter(mask, length);
  steps_.push_back({.text = std::string(mask.substr(0, length)), .casing = casing_});
  mask.remove_prefix(length);
  return true;
}

bool RenameMask::ReadInside(std::string_view& mask, bool& inside, const Counter& counter) {
  const auto rangeFollows = [&] { return !mask.empty() && (mask[0] == '-' || IsDigit(mask[0])); };
  Step step{.placeholder = rangeFollows() ? '/' : mask[0], .casing = casing_};
  if (!rangeFollows() && Skip(mask, '/')) return false;
  if (step.placeholder != '/') mask.remove_prefix(1);
  const char letter = step.placeholder;

  if (const std::size_t casing = std::string_view("nULF").find(letter); casing != std::string_view::npos) {
    casing_ = static_cast<Case>(casing);
    return true;
  }
  if (letter == ']' && !mask.starts_with(']')) inside = false;
  if (!inside || letter == ' ' || letter == ';') return true;

  if (letter == '[' || letter == ']') {
    step.text = std::exchange(step.placeholder, 0);
  } else if (letter == 'C') {
    const bool own = !mask.empty() && (IsOneOf(mask[0], "+-:") || IsDigit(mask[0]) || IsLetter(mask[0]));
    step.counter = own ? ReadCounter(mask) : counter;
  } else if (IsOneOf(letter, "NEPG/")) {
    const auto range = rangeFollows() ? ReadRange(mask) : Range();
    if (!range) return false;
    step.range = *range;
  } else if (!IsOneOf(letter, "YMDhmsdt")) {
    return false;
  }
  steps_.push_back(std::move(step));
  return true;
}

std::optional<RenameMask::Range> RenameMask::ReadRange(std::string_view& mask) {
  Range range{.fromEnd = Skip(mask, '-')};
  const auto start = ReadDigits(mask);
  if (!start) return std::nullopt;
  range.start = static_cast<int>(*start);
  if (Skip(mask, '-'))
    range.end = ReadDigits(mask);
  else if (Skip(mask, ','))
    range.count = ReadDigits(mask);
  else
    range.count = 1;
  return range;
}

std::string RenameMask::Select(std::string_view text, const Range& range) {
  const int length = static_cast<int>(CharacterCount(text));
  const auto position = [&](int value) { return range.fromEnd ? length - value + 1 : value; };
  const int start = std::max(position(range.start), 1);
  const int count = range.count.value_or((range.end ? position(*range.end) : length) - start + 1);
  text.remove_prefix(FirstCharacters(text, start - 1).size());
  return std::string(FirstCharacters(text, std::max(count, 0)));
}

std::optional<std::string> RenameMask::TextOf(const Step& step, std::string_view path, DosTime date,
                                              int index) {
  const std::string_view name = StrAfterLast(path, '/');
  const std::size_t dot = std::min(name.rfind('.'), name.size());
  switch (step.placeholder) {
    case 0:
      return step.text;
    case 'N':
      return Select(name.substr(0, dot), step.range);
    case 'E':
      return Select(name.substr(std::min(dot + 1, name.size())), step.range);
    case 'P':
      return Select(LevelAbove(path, 1), step.range);
    case 'G':
      return Select(LevelAbove(path, 2), step.range);
    case '/':
      return Select(path, step.range);
    case 'C':
      return step.counter.width > kWidestCounter ? std::nullopt : std::optional(step.counter.Text(index));
    default:
      return HasDate(date) ? std::optional(DateText(step.placeholder, date)) : std::nullopt;
  }
}

std::optional<std::string> RenameMask::Apply(std::string_view path, DosTime date, int index) const {
  std::string name;
  for (const Step& step : steps_) {
    const auto text = TextOf(step, path, date, index);
    if (!text) return std::nullopt;
    switch (step.casing) {
      case Case::Keep:
        name += *text;
        break;
      case Case::Upper:
        name += Upper(*text);
        break;
      case Case::Lower:
        name += Lower(*text);
        break;
      case Case::Words:
        name += CapitalisedWords(*text, name.empty() ? ' ' : name.back());
        break;
    }
  }
  // The dot before an empty extension goes, unless the old name had it too.
  if (name.ends_with('.') && !path.ends_with('.')) name.pop_back();
  return name;
}

std::string CapitalisedWords(std::string_view text, char before) {
  std::string result;
  for (std::size_t at = 0; at < text.size(); before = text[at - 1]) {
    const std::size_t begin = at;
    NextCharacter(text, at);
    const std::string_view character = text.substr(begin, at - begin);
    result += IsOneOf(before, " !#$%&()+,-.;=@[]^_{}~") ? Upper(character) : Lower(character);
  }
  return result;
}

}  // namespace tools
