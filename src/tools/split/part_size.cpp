#include "tools/split/part_size.h"

#include <algorithm>
#include <charconv>

#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr struct Preset {
  const char *number, *rest;
  std::uint64_t bytes;
  std::string Text() const { return ReplaceChar(number, '.', UserLocale().decimal) + rest; }
} kPresets[] = {
    {"1.44", " MB (3.5\")", 1457664}, {"1.2", " MB (5.25\")", 1213952}, {"720", " k (3.5\")", 730112},
    {"360", " k (5.25\")", 362496},   {"100", " MB (ZIP)", 99328000},   {"250", " MB (ZIP)", 250331136},
    {"650", " MB (CD-R)", 681574400}, {"700", " MB (CD-R)", 734003200},
};

}  // namespace

std::vector<std::string> OfferedPartSizes() {
  std::vector<std::string> texts = {LoadLangString(text::kAutomatic)};
  for (const Preset& preset : kPresets) texts.push_back(preset.Text());
  texts.emplace_back();
  return texts;
}

std::optional<std::uint64_t> PartSizeOf(std::string_view text, bool removable) {
  if (Trimmed(text).empty() || text == LoadLangString(text::kAutomatic))
    return removable ? kAsMuchAsFits : kPresets[0].bytes;
  for (const Preset& preset : kPresets)
    if (text == preset.Text()) return preset.bytes;
  const std::string lower = ReplaceChar(LowerAscii(text), ',', ".");
  const std::size_t unit = lower.find(lower.find('k') != lower.npos ? 'k' : 'm');
  const double factor = unit == lower.npos ? 1 : lower[unit] == 'k' ? 1 << 10 : 1 << 20;
  const std::string_view digits = Trimmed(std::string_view(lower).substr(0, unit));
  double number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (error != std::errc() || end != digits.data() + digits.size() || !(number >= 0)) return std::nullopt;
  return static_cast<std::uint64_t>(std::min<double>(number * factor, kAsMuchAsFits));
}

}  // namespace tools
