// Names as the user types them.
#pragma once

#include <string>
#include <string_view>

// "9:30" and "why?" are good names here, though no program path can hold them as they are. This gives such
// characters their mapped spelling, but for those in `syntax`, which keep their meaning in a path or mask.
std::string WithAllCharacters(std::string_view typed, std::string_view syntax = {});
// A whole path without masks, whose names are meant as the panels show them, "end." too. Host paths are
// translated; a drive in front, separators and parts made of dots keep their meaning.
std::string SpellTypedNames(std::string_view typed);
