// The installed plug-ins as the settings list them: those of the viewer, and those for file systems.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"

namespace viewer {

constexpr char kPluginSection[] = "ZivuriPlugins";

enum class PluginKind { Viewer, FileSystem };

struct PluginLine {
  std::string name = {};  // of a file system
  std::string path = {};
  std::string detect = {};  // of a viewer plug-in: which files it wants; "" until it was asked
};
using PluginLines = std::vector<PluginLine>;

PluginLines ReadPluginList(PluginKind kind);
[[nodiscard]] IoError WritePluginList(PluginKind kind, const PluginLines& lines);

// Whether a file system may get this name: it can be read back as a key, and no line but `own` has it.
bool IsFreePluginName(const PluginLines& lines, std::string_view name, int own = -1);

}  // namespace viewer
