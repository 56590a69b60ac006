// A password is bytes to an archive, and each packer makes others of the same letters.
#pragma once

#include <string>
#include <vector>

namespace archives {

// UTF-8 first, then the user's two code pages of Windows.
std::vector<std::string> PasswordSpellings(const std::string& password);

}  // namespace archives
