// Where the settings say that a plug-in lies.
#pragma once

#include <string>
#include <string_view>

// The library of a plug-in as the settings name it. A relative path counts from their folder, never from the
// one that a panel shows.
std::string PluginPath(std::string_view stored);
