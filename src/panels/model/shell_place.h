// Folders that lie on no disk: the desktop, the computer, the trash, the network and its servers. Each is
// named by a text that is also its path. An entry of such a folder has in its IdList the name of another one,
// or the full path of what it stands for.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/file_item.h"
#include "panels/model/location.h"

namespace shell_folder {
constexpr std::string_view kDesktop = "::", kComputer = "::computer", kControlPanel = "::control",
                           kFonts = "::fonts", kPrinters = "::printers", kTrash = "::trash",
                           kNetwork = "\\\\";  // a server is \\server
}

Location ShellPlace(std::string_view name);      // with or without a final backslash
std::string ShellNameOf(const Location& place);  // "" for a place of another kind
std::string ShellCaption(std::string_view name);
Location ShellParent(std::string_view name);  // of kind None above the desktop

std::string_view IdListOf(const tfileitem& item);  // "" for entries of other places
// An entry that stands for a file or folder bears its full path; all others are as they were.
FileData WithRealPath(const tfileitem& item);

// The folder on a disk that takes files for this shell folder, with a final backslash; "": there is none.
std::string GetPanelShellDir(const Location& place);
