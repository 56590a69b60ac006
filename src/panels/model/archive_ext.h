// Which files are taken for archives, by their extension alone. What a file really is tells
// RecognisePlace (panels/place_provider.h).
#pragma once

#include <functional>
#include <string_view>

// What packer plug-ins say about an extension. Their host sets the function at start.
struct PackerAbility {
  bool known = false;    // a plug-in reads such files
  bool hidden = false;   // Enter opens them as documents all the same; Ctrl+PgDn enters them
  bool updates = false;  // the plug-in can add files
};
void SetPackerAbilities(std::function<PackerAbility(std::string_view ext)> ask);

// `ext` is without its dot; case does not matter.
// Whether panels enter it like a folder. `onlyVisible` leaves out PackerAbility::hidden.
bool IsArchiveExt(std::string_view ext, bool onlyVisible = false);
bool IsUpdatableArchiveExt(std::string_view ext);
bool TakesForeignFiles(std::string_view ext);  // that another program drops on it
// Whether a search for text looks inside; IsSearchableArchiveName (match_file.h) also knows the user's own.
bool IsSearchedArchiveExt(std::string_view ext);
