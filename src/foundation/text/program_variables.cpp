#include "foundation/text/program_variables.h"

#include <mutex>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"

namespace {

constexpr auto npos = std::string_view::npos;

// Finds `old` whatever its case, as often as it occurs.
bool ReplaceName(std::string& text, std::string_view old) {
  constexpr std::string_view kNow = "Zarvane";
  bool replaced = false;
  for (std::size_t at = 0; at + old.size() <= text.size(); ++at) {
    if (!SameNoCase(std::string_view(text).substr(at, old.size()), old)) continue;
    text.replace(at, old.size(), kNow);
    at += kNow.size() - 1;
    replaced = true;
  }
  return replaced;
}

}  // namespace

std::string GetProgramDir() {
  return AddBackslash(KnownDir(Known::Program));
}

void SetProgramPathVar() {
  SetEnv("ZARVANE_PATH", KnownDir(Known::Program));
}

std::string ExpandPercentVars(std::string_view text) {
  static std::once_flag once;
  std::string result(text);
  if (result.find('%') == npos) return result;
  std::call_once(once, SetProgramPathVar);
  constexpr int kMostReplacements = 32;  // a variable may name itself
  for (int count = 0; count < kMostReplacements; ++count) {
    const std::size_t begin = result.find('%'), end = begin == npos ? npos : result.find('%', begin + 1);
    if (end == npos || end == begin + 1) break;
    const std::string value = GetEnv(std::string_view(result).substr(begin + 1, end - begin - 1));
    if (value.empty()) break;
    result.replace(begin, end - begin + 1, value);
  }
  return result;
}

std::string ReplaceOldProductName(std::string_view text) {
  const std::size_t mark = text.find('&');
  std::string result = RemoveAmpersand(text), accelerator;
  if (mark != npos) accelerator = FirstCharacters(text.substr(mark + 1), 1);
  const bool longName = ReplaceName(result, "quivane");
  if (!ReplaceName(result, "quivan") && !longName) return std::string(text);
  if (const std::size_t at = result.find(accelerator); !accelerator.empty() && at != npos)
    result.insert(at, "&");
  return result;
}
