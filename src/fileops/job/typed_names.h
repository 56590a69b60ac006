// Turns names as the user types them into the program's spelling.
#pragma once

#include <string>
#include <string_view>

// "9:30" and "why?" are good names here, though no program path can hold them as they are. This gives such
// characters their mapped spelling, but for those in `syntax`, which keep their meaning in a path or mask.
std::string WithAllCharacters(std::string_view typed, std::string_view syntax = {});
// The same for a whole path without masks. Its names are taken as the panels show them, also "end." with its
// dot. Host paths are translated; a drive in front, separators, "." and ".." keep their meaning.
std::string SpellTypedNames(std::string_view typed);
