#include "panels/model/search_options.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace {

constexpr std::string_view kSection = "searches", kFor = "_SearchFor", kIn = "_SearchIn",
                           kText = "_SearchText", kFlags = "_SearchFlags";

constexpr std::size_t kDuplicatesField = 11;  // of the flags, counted from 1

std::string Key(std::string_view name, std::string_view ending) {
  return std::string(name) + std::string(ending);
}

// One character of the ten that stand for check boxes, in their order; null for "compressed".
constexpr bool SearchOptions::*kBoxes[10] = {&SearchOptions::wholeWords,   &SearchOptions::caseSensitive,
                                             &SearchOptions::oemText,      &SearchOptions::notContaining,
                                             &SearchOptions::onlySelected, nullptr,
                                             &SearchOptions::hexText,      &SearchOptions::unicodeText,
                                             &SearchOptions::nameIsRegex,  &SearchOptions::textIsRegex};

Tri TriOf(char c) {
  return c == '0' ? Tri::No : c == '1' ? Tri::Yes : Tri::Either;
}
char Digit(Tri value) {
  return static_cast<char>('0' + static_cast<int>(value));
}
char Digit(bool value) {
  return value ? '1' : '0';
}
int DigitOf(std::string_view text) {
  return text.size() == 1 && text[0] >= '0' && text[0] <= '9' ? text[0] - '0' : 0;
}

void ReadBoxes(std::string_view boxes, SearchOptions& options) {
  for (std::size_t i = 0; i < std::min(boxes.size(), std::size(kBoxes)); ++i) {
    if (kBoxes[i]) {
      options.*kBoxes[i] = boxes[i] == '1';
    } else {
      options.compressed = TriOf(boxes[i]);
    }
  }
}

void ReadFlags(const std::vector<std::string_view>& fields, SearchOptions& options) {
  auto field = [&](std::size_t number) {
    return number <= fields.size() ? fields[number - 1] : std::string_view();
  };
  options.searchArchives = field(1) == "1";
  ReadBoxes(field(2), options);
  options.dates.reset();
  if (!field(3).empty() || !field(4).empty()) options.dates = {std::string(field(3)), std::string(field(4))};
  options.age.reset();
  if (!field(5).empty() && !field(6).empty())
    options.age = {std::string(field(5)), field(6) == "-1" ? -1 : DigitOf(field(6))};
  options.size.reset();
  if (!field(7).empty()) options.size = {DigitOf(field(7)), std::string(field(8)), DigitOf(field(9))};
  options.attributes.reset();
  if (const std::string_view boxes = field(10); boxes.size() == 5) {
    options.attributes.emplace();
    std::transform(boxes.begin(), boxes.end(), options.attributes->begin(), TriOf);
  }
  if (const std::string_view boxes = field(kDuplicatesField); boxes.size() >= 2) {
    auto is = [&](std::size_t at) { return at < boxes.size() && boxes[at] == '1'; };
    options.duplicates = {is(0), !is(2), !is(3), is(1)};
  }
}

std::string Flags(const SearchOptions& options) {
  std::string flags{Digit(options.searchArchives), '|'};
  for (auto box : kBoxes) flags += box ? Digit(options.*box) : Digit(options.compressed);
  auto add = [&](const std::string& field) { flags += '|' + ReplaceChar(field, '|', ""); };
  add(options.dates ? options.dates->from : "");
  add(options.dates ? options.dates->to : "");
  add(options.age ? options.age->value : "");
  add(options.age ? std::to_string(options.age->unit) : "");
  add(options.size ? std::to_string(options.size->comparison) : "");
  add(options.size ? options.size->value : "");
  add(options.size ? std::to_string(options.size->unit) : "");
  add("");
  if (options.attributes)
    for (Tri box : *options.attributes) flags += Digit(box);
  const auto& same = options.duplicates;
  add({Digit(same.on), Digit(same.sameContents), Digit(!same.sameName), Digit(!same.sameSize)});
  return flags;
}

// The searches that have a key with this ending, in the order of the file.
std::vector<std::string> NamesWith(const IniFile& file, std::string_view ending) {
  std::vector<std::string> names;
  for (const auto& [key, value] : file.Section(kSection))
    if (key.size() > ending.size() &&
        SameNoCase(std::string_view(key).substr(key.size() - ending.size()), ending))
      names.push_back(key.substr(0, key.size() - ending.size()));
  return names;
}

}  // namespace

bool LoadSearchTemplate(std::string_view name, SearchOptions& options) {
  const IniFile settings = MainSettings();
  const std::string flags = settings.Get(kSection, Key(name, kFlags));
  if (flags.empty()) return false;
  options.searchFor = settings.Get(kSection, Key(name, kFor));
  options.searchIn = settings.Get(kSection, Key(name, kIn));
  options.text = settings.Get(kSection, Key(name, kText));
  ReadFlags(Split(flags, '|'), options);
  return true;
}

std::string SearchTemplateName(std::string_view typed) {
  std::string name(typed);
  for (char& c : name) {
    if (c == '[') c = '(';
    if (c == ']') c = ')';
    if (c == '=') c = '-';
  }
  return name;
}

IoError SaveSearchTemplate(std::string_view name, const SearchOptions& options) {
  IniFile settings = MainSettings();
  IniFile::Batch batch(settings);
  const std::pair<std::string_view, std::string> values[] = {
      {kFor, options.searchFor}, {kIn, options.searchIn}, {kText, options.text}, {kFlags, Flags(options)}};
  for (const auto& [ending, value] : values)
    if (IoError error = settings.Set(kSection, Key(name, ending), value)) return error;
  return batch.Write();
}

IoError DeleteSearchTemplate(std::string_view name) {
  IniFile settings = MainSettings();
  IniFile::Batch batch(settings);
  for (std::string_view ending : {kFor, kIn, kText, kFlags})
    if (IoError error = settings.Set(kSection, Key(name, ending), "")) return error;
  return batch.Write();
}

std::vector<std::string> SearchTemplates() {
  return NamesWith(MainSettings(), kFlags);
}

std::vector<std::string> SavedSelections(const IniFile& file) {
  std::vector<std::string> names = NamesWith(file, kFor);
  for (std::string& name : NamesWith(file, kFlags))  // "_SearchFor" is not written when it is empty
    if (std::ranges::none_of(names, [&](const std::string& other) { return SameNoCase(other, name); }))
      names.push_back(std::move(name));
  std::erase_if(names, [&](const std::string& name) {
    const std::string flags = file.Get(kSection, Key(name, kFlags));
    const std::vector<std::string_view> fields = Split(flags, '|');
    return fields.size() >= kDuplicatesField && fields[kDuplicatesField - 1].starts_with('1');
  });
  std::ranges::sort(names, {}, [](const std::string& name) { return SortKey(name); });
  return names;
}
