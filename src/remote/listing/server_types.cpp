#include "remote/listing/server_types.h"

#include <algorithm>

#include "foundation/settings.h"
#include "platform/ascii.h"

namespace remote {
namespace {

std::vector<std::string> TemplatesIn(const IniFile& file, std::string_view section) {
  std::vector<std::string> templates;
  for (std::string line; !(line = file.Get(section, TemplateKeyName(int(templates.size()) + 1))).empty();)
    templates.push_back(line);
  return templates;
}

// Also while they are missing or empty: the program's own settings would land in the type.
bool IsReserved(std::string_view section) {
  constexpr std::string_view kOwn[] = {"General",  "firewall", "connections", "OldConnections",
                                       "TimeZone", "default",  kDefineNewType};
  return std::ranges::any_of(kOwn, [&](std::string_view own) { return SameNoCase(own, section); });
}

}  // namespace

std::string TemplateKeyName(int number) {
  return "Template" + std::to_string(number);
}

bool IsServerType(std::string_view section) {
  return !FtpSettings().Get(section, TemplateKeyName(1)).empty();
}

std::vector<std::string> ServerTypeNames() {
  std::vector<std::string> names = FtpSettings().Sections();
  std::erase_if(names, [](const std::string& name) { return !IsServerType(name); });
  return names;
}

DefinedServerType LoadServerType(std::string_view name) {
  return {std::string(name), TemplatesIn(FtpSettings(), name)};
}

IoError SaveServerType(const DefinedServerType& type) {
  if (type.name.empty()) return io::kBadName;
  if (IsReserved(type.name) || (!IsServerType(type.name) && !FtpSettings().Section(type.name).empty()))
    return io::kAlreadyExists;
  Pairs pairs;
  for (const std::string& line : type.templates)
    if (!line.empty()) pairs.emplace_back(TemplateKeyName(int(pairs.size()) + 1), line);
  return FtpSettings().ReplaceSection(type.name, pairs);
}

ImportedTypes ImportServerTypes(const IniFile& from,
                                const std::function<bool(const std::string& name)>& replace) {
  ImportedTypes imported;
  for (const std::string& name : from.Sections()) {
    DefinedServerType type{name, TemplatesIn(from, name)};
    if (type.templates.empty()) continue;
    imported.any = true;
    if (type.templates.front() == "-")
      type.templates.clear();
    else if (IsServerType(name) && !replace(name))
      continue;
    if (IoError error = SaveServerType(type)) imported.refused.emplace_back(name, error);
  }
  return imported;
}

std::vector<DefinedServerType> SampleServerTypes() {
  const auto gap = [](std::size_t blanks) { return std::string(blanks, ' '); };
  const std::string clearpath = "SSSSSSSSS MM DD YYYY hh mm";
  return {
      {"Unix", {"pppppppppp" + gap(21) + "!S* TTT DD UUUUU n*"}},
      {"IBM4690", {"-     SSSSSSSSSSSS           d   MM DD YYYY   hh mm  n*"}},
      {"OS9000", {"-         YY MM DD hhmm d" + gap(24) + "SSSSSSSSS n*"}},
      {"Tandem Guardian", {"nnnnnnnn" + gap(19) + "SSSSSSS DD TTT YY hh mm ss"}},
      {"MVS",
       {"-" + gap(13) + "YYYY MM DD" + gap(21) + "SSSSS   d=O  n*", "nnnnnnnn" + gap(19) + "YYYY MM DD"}},
      {"Unisys Clearpath", {std::string(33, 'n') + gap(15) + clearpath, "n*\\x" + gap(47) + clearpath}},
  };
}

}  // namespace remote
