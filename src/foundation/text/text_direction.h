// Arabic and Hebrew names in texts that run from left to right. The results hold invisible marks, so they are
// for the eye only.
#pragma once

#include <string>
#include <string_view>

// Keeps the folders of a shown path in their order, with its end at the right, also when names are Arabic.
std::string PathInOrder(std::string path);
std::string CutMark(std::string_view beginning);  // "..", which stands where a cut text ends
