// Names that the program puts into the command line.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// The line with the word behind it. Nothing where a word is just being typed: then the history completes it.
std::optional<std::string> AppendToCommandLine(std::string_view line, std::string_view word);
