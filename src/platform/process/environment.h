// Environment variables, for this program and those that it starts. Values that are paths are program paths
// here, and host paths for other programs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The exact name first, then ignoring case. A value that is an absolute host path comes as program path.
// "temp", APPDATA and USERPROFILE are supplied when unset.
std::string GetEnv(std::string_view name);
// For us and our children, who get host paths; an empty value removes the variable. The system's environment
// is copied at the first use; nothing here calls setenv.
void SetEnv(std::string_view name, std::string_view value);

// For platform/ only. The value of exactly this name in the host's own form; "" when unset.
std::string HostEnv(std::string_view name);
std::vector<std::string> EnvironmentForChildren();  // "name=value", in host form
