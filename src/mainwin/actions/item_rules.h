// What commands on the entry under the cursor, or on the folder of a panel, work on.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

enum class PropertiesDo {
  Nothing,
  FolderSizes,
  PackedInfo,
  ServerListing,
  ServerType,
  OfPlugin,
  Space,
  Version
};
PropertiesDo DecideProperties(const PanelState& panel, bool shift);

std::string ExtensionToAssociate(const PanelState& panel);  // "": none, or that of a program
std::string FolderToShare(const PanelState& panel);

std::optional<std::string> FaultOfLabel(std::string_view label);  // of a volume, as a message
