#include "tools/rename/saved_renames.h"

#include <algorithm>
#include <array>
#include <map>

#include "foundation/text/name_order.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"

namespace tools {

namespace {

constexpr char kSection[] = "rename";
constexpr std::array kKeys = {"_name", "_ext", "_search", "_replace", "_params"};
using Values = std::array<std::string, kKeys.size()>;

IoError Write(IniFile& file, const std::string& name, const Values& values) {
  IniFile::Batch batch(file);
  for (std::size_t i = 0; i < kKeys.size(); ++i)
    if (const IoError error = file.Set(kSection, name + kKeys[i], values[i])) return error;
  return batch.Write();
}

}  // namespace

std::vector<std::string> SavedRenames(const IniFile& file) {
  std::map<std::string, std::string> unique;  // as keys are told apart
  for (const auto& [key, value] : file.Section(kSection))
    for (const std::string_view end : {kKeys.front(), kKeys.back()})
      if (key.size() > end.size() && LowerAscii(key).ends_with(end)) {
        const std::string name = key.substr(0, key.size() - end.size());
        unique.emplace(LowerAscii(name), name);
      }
  std::vector<std::string> names;
  for (const auto& [lower, name] : unique) names.push_back(name);
  std::ranges::sort(names, [](const std::string& a, const std::string& b) { return CompareNames(a, b) < 0; });
  return names;
}

std::string SavedRenameName(std::string_view typed) {
  std::string name(Trimmed(typed));
  for (char& c : name) c = c == '[' ? '(' : c == ']' ? ')' : c == '=' || c == '"' || c == '\'' ? '_' : c;
  return name.starts_with(';') ? "" : name;
}

RenameSettings LoadRename(const IniFile& file, const std::string& name) {
  Values values;
  for (std::size_t i = 0; i < kKeys.size(); ++i) values[i] = file.Get(kSection, name + kKeys[i]);
  std::vector<std::string_view> parameters = Split(values.back(), '|');
  parameters.resize(6);
  const auto number = [&](int at) { return ParseInteger(parameters[at]).value_or(0); };
  const auto text = [&](int at) { return std::string(parameters[at].empty() ? "1" : parameters[at]); };
  const bool knownCase = number(0) >= 0 && number(0) <= static_cast<int>(NameCase::EachWord);
  return {.name = values[0],
          .extension = values[1],
          .search = values[2],
          .replace = values[3],
          .counterStart = text(1),
          .counterStep = text(2),
          .counterWidth = std::clamp(number(3), 1, 10),
          .nameCase = knownCase ? static_cast<NameCase>(number(0)) : NameCase::Unchanged,
          .regex = number(4) == 1,
          .substitute = number(5) == 1};
}

IoError SaveRename(IniFile file, const std::string& name, const RenameSettings& settings) {
  std::string parameters = std::to_string(static_cast<int>(settings.nameCase)) + "|" +
                           ReplaceChar(settings.counterStart, '|', "") + "|" +
                           ReplaceChar(settings.counterStep, '|', "") + "|" +
                           std::to_string(settings.counterWidth);
  if (settings.regex) parameters += settings.substitute ? "|1|1" : "|1|0";
  return Write(file, name,
               {settings.name, settings.extension, settings.search, settings.replace, parameters});
}

IoError DeleteRename(IniFile file, const std::string& name) {
  return Write(file, name, {});
}

}  // namespace tools
