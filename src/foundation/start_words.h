// What the words behind the program's name ask for, besides the options of start_options.h.
#pragma once

#include <string>
#include <vector>

// What the program prints, in place of starting, for --help and --version; "" for all else.
std::string PrintedAnswer(const std::vector<std::string>& words);
std::string MissingStartPaths(const std::vector<std::string>& words);  // a line for each, as it was typed
