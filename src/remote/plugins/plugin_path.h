// Paths in plug-ins. The program holds them as \\\plugin\folder\name, each name in its own spelling
// (platform/paths.h). A "/" in a name is mapped too, so that NameOf and FolderOf work as everywhere. The
// plug-in gets its own bytes back.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace fsplugin {

std::string NameFromPlugin(std::string_view bytes);
std::string LocalName(std::string_view names);  // as a disk can hold them

std::string PluginNameOf(std::string_view path);  // as the settings have it
std::string RootOf(std::string_view path);        // \\\plugin
// The part behind the plug-in's name, "\" for the root. Nothing: it is too long, or a name in it would
// address another entry.
std::optional<std::string> FsPluginRemotePath(std::string_view path);

// Where typed text leads from `folder`, or from its root after a leading backslash. ".." goes as text and
// never above the root. Like all paths made here it has no final backslash.
std::string ResolvePath(std::string_view folder, std::string_view typed);
std::string PathFromPlugin(std::string_view root, std::string_view bytes);
bool IsOrLiesIn(std::string_view path, std::string_view folder);  // by whole names

// A typed target: a mask behind the last backslash, a folder before it.
struct RemoteTarget {
  std::string folder, mask;

  // Nothing: it names a place outside the plug-in.
  static std::optional<RemoteTarget> Read(std::string_view folder, std::string_view typed);
  bool IsOneName() const { return mask.find_first_of("*?") == mask.npos; }
  std::string PathFor(std::string_view name) const;
};

}  // namespace fsplugin
