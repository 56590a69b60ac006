#define PCRE2_CODE_UNIT_WIDTH 8
#include "foundation/text/regex.h"

#include <pcre2.h>

#include <string>

namespace {

constexpr std::uint32_t kMostSteps = 1'000'000;

pcre2_code* Code(const std::shared_ptr<void>& code) {
  return static_cast<pcre2_code*>(code.get());
}

// The buffers of PCRE2 that each thread needs for matching, kept until it ends.
struct Scratch {
  pcre2_match_data* data = pcre2_match_data_create(std::tuple_size_v<Regex::Groups>, nullptr);
  pcre2_match_context* context = pcre2_match_context_create(nullptr);
  pcre2_jit_stack* stack = pcre2_jit_stack_create(32 << 10, 1 << 20, nullptr);
  Scratch() {
    pcre2_set_match_limit(context, kMostSteps);
    pcre2_jit_stack_assign(context, nullptr, stack);
  }
  ~Scratch() {
    pcre2_jit_stack_free(stack);
    pcre2_match_data_free(data);
    pcre2_match_context_free(context);
  }
};

const Scratch& OwnScratch() {
  thread_local const Scratch scratch;
  return scratch;
}

}  // namespace

Regex::Regex(std::string_view expression, bool caseSensitive, bool wholeWords) {
  const std::string grouped = "\\b(?:" + std::string(expression) + ")\\b";
  if (wholeWords) expression = grouped;
  const std::uint32_t options =
      PCRE2_UTF | PCRE2_UCP | PCRE2_MATCH_INVALID_UTF | (caseSensitive ? 0 : PCRE2_CASELESS);
  int error;
  PCRE2_SIZE place;
  pcre2_code* code = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(expression.data()), expression.size(),
                                   options, &error, &place, nullptr);
  if (!code) {
    faultAt_ = place;
    return;
  }
  pcre2_jit_compile(code, PCRE2_JIT_COMPLETE);  // without it the slower way is taken
  code_ = std::shared_ptr<void>(code, [](void* old) { pcre2_code_free(static_cast<pcre2_code*>(old)); });
}

std::optional<RegexHit> Regex::Find(std::string_view text, std::size_t from, LineCut cut) const {
  if (!Valid() || from > text.size()) return std::nullopt;
  const Scratch& scratch = OwnScratch();
  const std::uint32_t options = (cut.front ? PCRE2_NOTBOL : 0) | (cut.back ? PCRE2_NOTEOL : 0);
  if (pcre2_match(Code(code_), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from, options,
                  scratch.data, scratch.context) < 0)
    return std::nullopt;
  const PCRE2_SIZE* ends = pcre2_get_ovector_pointer(scratch.data);
  // "\K" in a lookahead can put the match's beginning behind its end.
  return RegexHit{ends[0], ends[1] > ends[0] ? ends[1] - ends[0] : 0};
}

Regex::Outcome Regex::FindGroups(std::string_view text, std::size_t from, Groups& groups) const {
  if (!Valid() || from > text.size()) return Outcome::NoMatch;
  const Scratch& scratch = OwnScratch();
  const int count = pcre2_match(Code(code_), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from, 0,
                                scratch.data, scratch.context);
  if (count < 0) return count == PCRE2_ERROR_NOMATCH ? Outcome::NoMatch : Outcome::GaveUp;
  const PCRE2_SIZE* ends = pcre2_get_ovector_pointer(scratch.data);
  const std::size_t filled = count ? count : groups.size();  // 0: there are more than fit
  groups = {};
  for (std::size_t i = 0; i < filled; ++i, ends += 2)
    if (ends[0] != PCRE2_UNSET) groups[i] = {ends[0], ends[1] > ends[0] ? ends[1] - ends[0] : 0};
  return Outcome::Match;
}
