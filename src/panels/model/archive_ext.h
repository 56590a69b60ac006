// Extensions of files that are entered like folders.
#pragma once

#include <functional>
#include <string_view>

// What packer plug-ins say about an extension; the hook is set at start.
struct PackerAbility {
  bool known = false;    // a plug-in handles it
  bool hidden = false;   // but its files are shown and opened as ordinary ones
  bool updates = false;  // files can be added
};
void SetPackerAbilities(std::function<PackerAbility(std::string_view ext)> ask);

// Without the dot; case is ignored.
bool IsArchiveExt(std::string_view ext, bool onlyVisible = false);
bool IsUpdatableArchiveExt(std::string_view ext);
