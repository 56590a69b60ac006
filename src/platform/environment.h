#pragma once

#include <string>
#include <string_view>
#include <vector>

// The exact name first, then ignoring case. A value that is an absolute host path comes as program path.
// "temp", APPDATA and USERPROFILE are supplied when unset.
std::string GetEnv(std::string_view name);
// For us and our children, who get host paths. The system's environment is copied at the first use; nothing
// here calls setenv.
void SetEnv(std::string_view name, std::string_view value);

// For platform/ only: values as the host knows them.
std::string HostEnv(std::string_view name);  // the exact name only; "" when unset
std::vector<std::string> HostEnvironment();  // "NAME=value" for children
