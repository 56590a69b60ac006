#include "tools/print/print_settings.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"

namespace tools {

namespace {

constexpr char kSection[] = "PrintDir", kHeaderKey[] = "HeaderText";

constexpr struct {
  const char* key;
  int PrintSettings::*member;
} kNumbers[] = {{"LeftMargin", &PrintSettings::left},     {"RightMargin", &PrintSettings::right},
                {"TopMargin", &PrintSettings::top},       {"BottomMargin", &PrintSettings::bottom},
                {"HeaderMargin", &PrintSettings::header}, {"FontSize", &PrintSettings::fontSize}};

bool IsHeader(const Pairs::value_type& pair) {
  return SameNoCase(pair.first, kHeaderKey);
}

}  // namespace

PrintSettings LoadPrintSettings() {
  const IniFile file = MainSettings();
  PrintSettings settings;
  for (const auto& [key, member] : kNumbers) settings.*member = file.GetInt(kSection, key, settings.*member);
  const Pairs pairs = file.Section(kSection);
  const auto header = std::ranges::find_if(pairs, IsHeader);
  settings.headerText = header == pairs.end() ? LoadLangString(text::kPrintHeader) : header->second;
  settings.fontName = file.Get(kSection, "FontName", settings.fontName);
  const std::string flags = file.Get(kSection, "FontFlags");
  settings.bold = flags.find_first_of("Bb") != flags.npos;
  settings.italic = flags.find_first_of("Ii") != flags.npos;
  return settings;
}

// Settings that are not kept are no reason to stop the printing.
void SavePrintSettings(const PrintSettings& settings) {
  IniFile file = MainSettings();
  const IniFile::Batch batch(file);
  for (const auto& [key, member] : kNumbers) (void)file.Set(kSection, key, std::to_string(settings.*member));
  (void)file.Set(kSection, "FontName", settings.fontName);
  (void)file.Set(kSection, "FontFlags", std::string(settings.bold ? "B" : "") + (settings.italic ? "I" : ""));
  // Set would remove an empty header, and the default one would be back.
  Pairs pairs = file.Section(kSection);
  std::erase_if(pairs, IsHeader);
  pairs.emplace_back(kHeaderKey, settings.headerText);
  (void)file.ReplaceSection(kSection, pairs);
}

}  // namespace tools
