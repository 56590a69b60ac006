// Long texts in tooltips, which wrap no lines themselves.
#pragma once

#include <string>
#include <string_view>

// Breaks lines at blanks once they are longer than `width` characters. A word without blanks stays whole.
std::string WrapLines(std::string_view text, int width);
