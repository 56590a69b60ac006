// What commands on the entry under the cursor, or on the folder of a panel, work on.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

// What "Properties" shows of the entry under the cursor; `shift` is held.
enum class PropertiesDo {
  Nothing,
  FolderSizes,    // the panel shows the size of each folder in place of "<DIR>"
  PackedInfo,     // of a file in an archive: its packed size, method and so on
  ServerListing,  // the listing as the server sent it
  ServerType,     // how listings of this server are to be read
  OfPlugin,       // the plug-in shows a window of its own
  Space,          // the desktop's properties of a folder; where it has none, the occupied space
  Version,        // the same for a file; where it has none, its version information
};
PropertiesDo DecideProperties(const PanelState& panel, bool shift);

std::string ExtensionToAssociate(const PanelState& panel);  // "": none, or that of a program
std::string FolderToShare(const PanelState& panel);         // under the cursor, else the panel's own

std::optional<std::string> FaultOfLabel(std::string_view label);  // of a volume, as a message
