// What the desktop keeps in folders of its own. Paths are program paths.
#pragma once

#include <string>
#include <string_view>
#include <vector>

std::string TemplatesFolder();  // "" when the user has none; it is not made
std::vector<std::string> FontFolders();

struct SettingsProgram {
  std::string name, file;  // its desktop entry
};
std::vector<SettingsProgram> SettingsPrograms();

// "plain text document"; may look into the file.
std::string TypeDescriptionOf(std::string_view path);
