#include "tools/rename/rename_rule.h"

#include <algorithm>

#include "foundation/text/characters.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace tools {

namespace {

// Each level as the host spells it, with "/" between them: a backslash there is part of a name.
std::string HostSpelling(std::string_view path) {
  std::string spelled;
  for (const std::string_view level : Split(path, '\\')) spelled += NameToHost(level) + '/';
  spelled.pop_back();
  return spelled;
}

// How much of the beginning of `text` the folded pattern takes. A "*" takes as little as it can, a last one
// all.
std::optional<std::size_t> MatchLength(std::u32string_view pattern, std::u32string_view text) {
  std::size_t p = 0, t = 0, afterStar = 0, starEnd = 0;
  while (p < pattern.size()) {
    if (pattern[p] == '*') {
      afterStar = ++p;
      starEnd = t;
      if (p == pattern.size()) return text.size();
    } else if (t < text.size() && (pattern[p] == '?' || pattern[p] == FoldCase(text[t]))) {
      ++p, ++t;
    } else if (afterStar && starEnd < text.size()) {
      p = afterStar;
      t = ++starEnd;
    } else {
      return std::nullopt;
    }
  }
  return t;
}

void AppendReplacement(std::string& name, std::u32string_view replacement, std::u32string_view matched) {
  for (const char32_t c : replacement) {
    const std::u32string_view passed = matched.substr(0, c == '*' ? matched.size() : 1);
    matched.remove_prefix(passed.size());
    if (c != '?' && c != '*')
      AppendCharacter(name, c);
    else
      for (const char32_t each : passed) AppendCharacter(name, each);
  }
}

std::string WithGroups(std::string_view replacement, std::string_view name, const Regex::Groups& groups) {
  std::string text;
  for (std::size_t at = 0; at < replacement.size(); ++at) {
    if (replacement[at] == '$' && at + 1 < replacement.size() && IsDigit(replacement[at + 1])) {
      const RegexHit& group = groups[replacement[++at] - '0'];
      text += name.substr(group.at, group.length);
    } else {
      text += replacement[at];
    }
  }
  return text;
}

std::string InCase(std::string_view name, NameCase nameCase) {
  const std::size_t first = FirstCharacters(name, 1).size(), dot = name.rfind('.');
  const std::size_t base = dot == 0 || dot == name.npos ? name.size() : dot;
  switch (nameCase) {
    case NameCase::Unchanged:
      break;
    case NameCase::Lower:
      return Lower(name);
    case NameCase::Upper:
      return Upper(name);
    case NameCase::FirstLetter:
      return Upper(name.substr(0, first)) + Lower(name.substr(first));
    case NameCase::EachWord:
      return CapitalisedWords(name.substr(0, base)) + Lower(name.substr(base));
  }
  return std::string(name);
}

}  // namespace

RenameRule::RenameRule(const RenameSettings& settings)
    : mask_(settings.extension.empty() ? settings.name : settings.name + "." + settings.extension,
            Counter::FromFields(settings.counterStart, settings.counterStep, settings.counterWidth)),
      search_(CharactersOf(settings.search)),
      replace_(ReplaceChar(settings.replace, '\\', "/")),  // either would lead into another folder
      substitute_(settings.substitute),
      nameCase_(settings.nameCase) {
  for (char32_t& c : search_) c = FoldCase(c);
  if (settings.regex && !settings.search.empty()) expression_.emplace(settings.search, false);
}

std::optional<std::size_t> RenameRule::FaultInExpression() const {
  if (!expression_ || expression_->Valid()) return std::nullopt;
  return expression_->FaultAt();
}

std::optional<std::string> RenameRule::NewName(std::string_view path, DosTime date, int index) const {
  if (!Valid()) return std::nullopt;
  std::optional<std::string> name = mask_.Apply(HostSpelling(path), date, index);
  if (name && !search_.empty()) name = expression_ ? ReplaceByExpression(*name) : ReplacePlain(*name);
  if (!name || name->empty() || IsDotDir(*name) || name->find('/') != name->npos) return std::nullopt;
  return NameFromHost(InCase(*name, nameCase_));
}

std::string RenameRule::ReplacePlain(std::string_view name) const {
  const std::u32string characters = CharactersOf(name), replacement = CharactersOf(replace_);
  std::string result;
  for (std::u32string_view rest = characters; !rest.empty();) {
    const auto length = MatchLength(search_, rest);
    if (length)
      AppendReplacement(result, replacement, rest.substr(0, *length));
    else
      AppendCharacter(result, rest[0]);
    rest.remove_prefix(length.value_or(1));
  }
  return result;
}

std::optional<std::string> RenameRule::ReplaceByExpression(std::string_view name) const {
  std::string result;
  std::size_t copied = 0;
  Regex::Groups groups;
  for (std::size_t from = 0; from <= name.size();) {
    const Regex::Outcome outcome = expression_->FindGroups(name, from, groups);
    if (outcome == Regex::Outcome::GaveUp) return std::nullopt;
    if (outcome == Regex::Outcome::NoMatch) break;
    if (substitute_) return WithGroups(replace_, name, groups);
    const RegexHit& hit = groups[0];
    if (hit.at < copied) return std::nullopt;
    result.append(name.substr(copied, hit.at - copied)).append(WithGroups(replace_, name, groups));
    from = copied = hit.at + hit.length;
    if (from == name.size()) break;
    if (hit.length == 0) NextCharacter(name, from);
  }
  return substitute_ ? std::string() : result.append(name.substr(copied));
}

}  // namespace tools
