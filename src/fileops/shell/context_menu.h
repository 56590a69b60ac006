// What the menu of entries, of a folder or of a drive offers. No file is looked at for it.
#pragma once

#include <string>
#include <vector>

#include "panels/model/panel_state.h"
#include "platform/files/changing.h"

namespace shell {

enum class Verb {
  Separator,
  Open,
  OfType,  // an action that the file's type has besides opening: MenuItem::typeVerb
  OpenWith,
  View,
  Find,
  Cut,
  Copy,
  Pack,
  Unpack,
  Paste,
  Shortcut,  // a symbolic link beside the entry
  Delete,
  Rename,
  New,
  Restore,
  EmptyTrash,
  Eject,
  Disconnect,
  Properties
};

struct MenuItem {
  Verb verb = Verb::Separator;
  std::string caption = {};   // "&" marks its key
  std::string typeVerb = {};  // for Verb::OfType
};
using MenuItems = std::vector<MenuItem>;

// The selected entries, else the one under the cursor; never "..".
std::vector<int> RowsForMenu(const PanelState& panel);
MenuItems EntryMenu(const PanelState& panel, const std::vector<int>& rows);
MenuItems PathMenu(const FileData& entry);  // of one that no panel shows
MenuItems FolderMenu(const Location& place, bool withNew);

}  // namespace shell
