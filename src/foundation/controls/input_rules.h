// What the dialogs for a line of text do with it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ini_file.h"

// Names of the saved searches that can select files: those that do not look for duplicates.
std::vector<std::string> SavedSelections(const IniFile& file);

// A path whose name changes with two check boxes. "One file for each item" puts "*" in place of the name and
// keeps that name for coming back; the type box chooses the extension.
std::string OneForEach(std::string_view path, bool on, std::string& nameTemplate);
std::string ChecksumType(std::string_view path, bool md5);

// Where the folder chooser begins, and what is hung under the chosen folder.
struct TreeStart {
  std::string folder, carried;
};
TreeStart StartOfTree(std::string_view typed, bool isFolder);
std::string UnderFolder(std::string_view folder, std::string_view name);

// An entry of the copy options menu was chosen: a mode (0: ask) or the box for protected files (32).
constexpr int kCopyModes = 0x31C, kProtectedFiles = 0x63;
int ChooseCopyOption(int flags, int entry);
