// How copy, move, rename, unpack and transfers make a target name from a source name and a mask: "*.bak" and
// "file.txt" give "file.bak".
#pragma once

#include <string>
#include <string_view>

std::string ApplyTargetMask(std::string_view mask, std::string_view name);
// The same for what a user typed as a target: without wildcards that is the new name, exactly as typed.
std::string TargetName(std::string_view mask, std::string_view name);
