// Server types that the user defines: named sets of listing templates, each a section of the FTP settings
// file.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ini_file.h"

namespace remote {

struct DefinedServerType {
  std::string name;
  std::vector<std::string> templates;  // none: the built-in parsers read the listing
  bool operator==(const DefinedServerType&) const = default;
};
constexpr std::string_view kDefineNewType = "$$def";  // as a name: the user wants to define one

std::string TemplateKeyName(int number);
std::vector<std::string> ServerTypeNames();
DefinedServerType LoadServerType(std::string_view name);
bool IsServerType(std::string_view section);
// Without templates it deletes the type. io::kAlreadyExists for a section that is something else, such as a
// stored session.
[[nodiscard]] IoError SaveServerType(const DefinedServerType& type);

struct ImportedTypes {
  bool any = false;                                      // the file holds a server type
  std::vector<std::pair<std::string, IoError>> refused;  // could not be written
};
// A type whose first template is "-" is deleted. `replace` is asked for each other one that exists.
ImportedTypes ImportServerTypes(const IniFile& from,
                                const std::function<bool(const std::string& name)>& replace);
std::vector<DefinedServerType> SampleServerTypes();

}  // namespace remote
