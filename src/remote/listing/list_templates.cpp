#include "remote/listing/list_templates.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/unicode.h"
#include "remote/listing/list_fields.h"

namespace remote {
namespace {

constexpr auto npos = std::string_view::npos;
constexpr std::size_t kMostTemplates = 32;

class TemplateWalk {
 public:
  TemplateWalk(std::string_view line, std::string_view secondLine, std::string_view pattern)
      : first_(line), second_(secondLine), patternLine_(pattern) {}

  TemplateFit Run(const TDosTimeRec& today) {
    while (pattern_.Peek() && (!in_.Rest().empty() || pattern_.Peek() == '\\'))
      Step(pattern_.text[pattern_.at++]);
    if (!IsComplete()) return {};
    if (half_) date_.ApplyHalfOfDay(half_ == 'P');
    if (date_.hour == 24) date_.hour = 0;
    if (yearFromToday_) date_.TakeYearFrom(today);
    const DosTime time = date_.Packed();
    entry_.time = HasDate(time) && IsDateOnly(time) == date_.dateOnly ? time : kNoDosTime;
    FinishName();
    if (entry_.IsFolder()) entry_.size = 0;
    if (entry_.name.empty()) errors_ += TemplateFit::kNoFit;
    return {entry_, errors_, 0, approximate_, pattern_.text.find('\\') != npos};
  }

 private:
  void Step(char letter) {
    switch (letter) {
      case 'v':
        vms_ = true;
        [[fallthrough]];
      case 'n':
        return Name();
      case 'S':
      case 'D':
      case 'M':
      case 'Y':
      case 'h':
      case 'm':
      case 's':
        return Count(NumberField(letter));
      case 'T':
        return Count(MonthName());
      case 'U':
        return Count(TimeOrYear());
      case 'p':
        return Count(Permissions());
      case 'H':
        if (const char c = TakeUpper(); IsOneOf(c, "AP")) half_ = c;
        return;
      case 'd':
        return DirectoryFlag();
      case 'x':
        if (!IsOneOf(TakeUpper(), " \t")) errors_ = TemplateFit::kNoFit;
        return;
      case '!':
        in_.at = std::min(in_.text.find_first_of(" \t", in_.at), in_.text.size());
        return;
      case '$':
        return in_.Skip(" \t");
      case '.':
        entry_.name = std::string(TrimmedEnd(entry_.name)) + '.';
        ++in_.at;
        return;
      case '\\':
        line_ = &second_;
        in_ = {second_.Text()};
        return;
      default:
        ++in_.at;
    }
  }

  void Count(bool read) { ++(read ? fields_ : errors_); }
  char TakeUpper() { return Scanner{line_->Upper(), in_.at++}.Peek(); }
  bool TakeFromPattern(char c) { return pattern_.Peek() == c && ++pattern_.at; }
  // The width of the field whose first letter has just been read.
  std::size_t Width(char letter) {
    std::size_t width = 1;
    while (TakeFromPattern(letter)) ++width;
    return width;
  }

  void Name() {
    std::size_t end = in_.at + 1;
    if (TakeFromPattern('*'))
      end = pattern_.Peek() && pattern_.Peek() != '\\' ? in_.text.find(' ', in_.at) : npos;
    end = std::min(end, in_.text.size());
    if (end == in_.at) errors_ = TemplateFit::kNoFit;
    entry_.name += line_->Bytes(in_.at, end);
    in_.at = end;
  }

  static double UnitOf(char upper) { return upper == 'K' ? 1024 : upper == 'M' ? 1024 * 1024 : 0; }

  std::string NumberText(char letter, double& unit) {
    std::string text;
    for (std::size_t width = Width(letter); width > 0; --width) {
      const char c = TakeUpper();
      if (UnitOf(c))
        unit = UnitOf(c);
      else if (c && !IsOneOf(c, " ',B"))
        text += c;
    }
    if (!TakeFromPattern('*')) return text;
    for (;; ++in_.at) {
      const char c = Scanner{line_->Upper(), in_.at}.Peek();
      if (IsDigit(c))
        text += c;
      else if (UnitOf(c) && unit == 1)
        unit = UnitOf(c);
      else if (!IsOneOf(c, text.empty() ? " '," : "',"))
        return text;
    }
  }

  bool NumberField(char letter) {
    double unit = 1;
    const std::string text = NumberText(letter, unit);
    if (letter == 'S' && TakeFromPattern('=')) {
      const std::size_t from = pattern_.at;
      pattern_.Skip("0123456789.,");
      unit *= ToFraction(ReplaceChar(pattern_.text.substr(from, pattern_.at - from), ',', ".")).value_or(1);
    }
    const auto number = ToFraction(text);
    if (!number || !(*number * unit < 9e18)) return false;
    if (letter == 'S') {
      entry_.size = std::llround(*number * unit);
      approximate_ = unit > 1;
      return true;
    }
    const int value = static_cast<int>(std::min(*number * unit, 1e6));
    int* const places[] = {&date_.year, &date_.month, &date_.day, &date_.hour, &date_.minute, &date_.second};
    *places[std::string_view("YMDhms").find(letter)] =
        letter == 'Y' && text.size() < 4 ? FullYear(value) : value;
    return true;
  }

  bool MonthName() {
    const std::size_t at = std::exchange(in_.at, in_.at + Width('T'));
    if (TakeFromPattern('=')) {
      const std::size_t names = std::exchange(pattern_.at, pattern_.at + 36);
      const std::string word = FoldCase(TextFromFile(line_->Bytes(at, at + 3)));
      for (int month = 0; month < 12; ++month)
        if (FoldCase(patternLine_.Bytes(names + 3 * month, names + 3 * month + 3)) == word)
          return date_.month = month + 1, true;
    }
    const int word = MonthWordAt(line_->Upper(), at);
    if (word != kNoMonthWord) date_.month = MonthOfWord(word);
    return word != kNoMonthWord;
  }

  bool TimeOrYear() {
    const std::size_t width = Width('U');
    Scanner field{Trimmed(in_.Rest().substr(0, width))};
    in_.at += width;
    const auto first = field.ReadNumber();
    if (!first) return false;
    if (!IsOneOf(field.ender, ":',-;\xB4")) {
      date_.year = FullYear(*first);
      return date_.dateOnly = true;
    }
    const auto minute = field.ReadNumber();
    date_.hour = *first;
    date_.minute = minute.value_or(0);
    return yearFromToday_ = minute.has_value();
  }

  bool Permissions() {
    const std::string_view text = in_.Rest();
    in_.at += Width('p');
    type_ = text[0];
    if (type_ == 'd') entry_.attr |= attr::kFolder;
    const auto mode = ParseModeBits(text.substr(1));
    entry_.mode = mode.value_or(0);
    return mode || IsBracketRights(text.substr(1));
  }

  void DirectoryFlag() {
    const char c = in_.text[in_.at++];
    const bool own = TakeFromPattern('=');
    if (own ? c == pattern_.Peek() : LowerAscii(c) == 'd') entry_.attr |= attr::kFolder;
    pattern_.at += own;
  }

  bool IsComplete() const {
    const auto wanted = [&](char letter) { return pattern_.text.find(letter) != npos; };
    return fields_ > 3 || fields_ >= std::ranges::count_if(std::string_view("YMDhmsUSp"), wanted);
  }

  void FinishName() {
    std::string_view name = TrimmedEnd(entry_.name);
    if (name.ends_with('.') && !IsDotDir(name) && (!type_ || pattern_.text.find('.') != npos))
      name = TrimmedEnd(name.substr(0, name.size() - 1));
    if (name.ends_with('/')) name.remove_suffix(1), entry_.attr |= attr::kFolder;
    if (vms_) {
      const std::string_view bare = name.substr(0, name.rfind(';'));
      if (LowerAscii(bare).ends_with(".dir"))
        name = bare.substr(0, bare.size() - 4), entry_.attr |= attr::kFolder;
      else if (name.ends_with(";1"))
        name = bare;
    } else if (const std::size_t arrow = name.find(" -> "); arrow != npos && (!type_ || type_ == 'l')) {
      entry_.attr |= kRemoteLink | (LinkTargetLooksLikeFile(name.substr(arrow)) ? 0 : attr::kFolder);
      name = name.substr(0, arrow);
    }
    entry_.name.resize(name.size());
  }

  const ListLine first_, second_, patternLine_;
  const ListLine* line_ = &first_;
  Scanner in_{first_.Text()}, pattern_{patternLine_.Text()};
  ListEntry entry_{.size = 0};
  ListDate date_;
  int errors_ = 0, fields_ = 0;
  char half_ = 0, type_ = 0;
  bool vms_ = false, approximate_ = false, yearFromToday_ = false;
};

}  // namespace

TemplateFit ParseTemplateListLine(std::string_view line, std::string_view secondLine,
                                  std::string_view pattern, const TDosTimeRec& today) {
  return TemplateWalk(line, secondLine, pattern).Run(today);
}

TemplateFit BestTemplateFit(std::string_view line, std::string_view secondLine,
                            const std::vector<std::string>& templates, const TDosTimeRec& today) {
  TemplateFit best;
  for (std::size_t i = 0; i < std::min(templates.size(), kMostTemplates) && best.errors > 0; ++i) {
    TemplateFit fit = ParseTemplateListLine(line, secondLine, templates[i], today);
    fit.index = static_cast<int>(i);
    if (i == 0 || fit.errors < best.errors) best = std::move(fit);
  }
  return best;
}

}  // namespace remote
