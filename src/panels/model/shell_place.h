// Shell folders, which lie on no disk: the desktop, the computer, the trash, the network and its servers. The
// name of such a folder ("::trash") is also its path. Its entries are tIdListFileItem; their IdList names
// another shell folder or the file that the entry stands for.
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

Location ShellPlace(std::string_view name);  // with or without a final backslash
// The folder that panels show as this path: "\\Trash\" is the trash. Any other name is that of a server.
Location ShellPlaceShownAs(std::string_view path);
std::string ShellNameOf(const Location& place);  // "" for a place of another kind
std::string ShellCaption(std::string_view name);
Location ShellParent(std::string_view name);  // of kind None above the desktop

std::string_view IdListOf(const tfileitem& item);  // "" for entries of other places
// The data of an entry, with the full path as its name when it stands for a file or folder.
FileData WithRealPath(const tfileitem& item);

// The folder on a disk to which files dropped on this shell folder go, with a final backslash; "": it takes
// none.
std::string GetPanelShellDir(const Location& place);
