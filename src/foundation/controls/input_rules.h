// The rules of the dialogs for a line of text, without their windows.
#pragma once

#include <string>
#include <string_view>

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

// The entries of the menu of copy options, as bits of an operation's flags. All but the last are modes, of
// which one holds.
enum CopyMenuEntry : int {
  kModeAsk = 0,
  kModeOverwrite = 4,
  kModeSkip = 8,
  kModeOverwriteOlder = 16,
  kModeRenameCopied = 256,
  kModeRenameTarget = 512,
  kAlsoProtected = 32,  // a check box for kProtectedFiles
};
constexpr int kCopyModes = 0x31C, kProtectedFiles = 0x63, kNoOptionChosen = 0x8000;
int ChooseCopyOption(int flags, int entry);
