// Who unpacks: the built-in unpacker, or the outside packer of the archive's type.
#pragma once

#include <string_view>

#include "archives/archive_entry.h"

namespace archives {

struct UnpackFacts {
  int type = kNoArchive;
  bool wholeArchive = false;
  bool hasOptions = false;  // typed behind the target
  bool allDecodable = true, encrypted = false, volumes = false;
  // From the settings and this machine:
  bool builtInWanted = true, packerFound = false, unarFound = false;
};
void LookAtPackers(UnpackFacts& facts);  // fills in the last three, for `type`

enum class Unpacker { BuiltIn, Outside };
Unpacker ChooseUnpacker(const UnpackFacts& facts);

// GZ, TAR, CAB and plug-ins have none, so their targets have no options either.
bool HasOutsidePacker(int type);
bool OptionsHavePassword(int type, std::string_view options);

}  // namespace archives
