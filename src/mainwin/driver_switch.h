// The command-line switches that install and remove the driver of the parallel port, after which the program
// ends.
#pragma once

#include <optional>
#include <string>
#include <vector>

// The exit code; nothing when the words hold no such switch.
std::optional<int> RunDriverSwitch(const std::vector<std::string>& words);
