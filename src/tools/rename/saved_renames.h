// Settings of the multi-rename tool that the user keeps under a name.
#pragma once

#include "platform/ini_file.h"
#include "tools/rename/rename_rule.h"

namespace tools {

std::vector<std::string> SavedRenames(const IniFile& file);  // sorted

// Without the characters that a key of the settings cannot hold; "": none is left.
std::string SavedRenameName(std::string_view typed);

RenameSettings LoadRename(const IniFile& file, const std::string& name);
[[nodiscard]] IoError SaveRename(IniFile file, const std::string& name, const RenameSettings& settings);
[[nodiscard]] IoError DeleteRename(IniFile file, const std::string& name);

}  // namespace tools
