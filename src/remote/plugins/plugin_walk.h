// The one walk through a plug-in's trees, and what only reads through it. Of each folder it takes first the
// files, then the subfolders. It enters no link. A tree that contains itself ends where its paths grow too
// long; one that does so more than once ends only with a cancel.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "panels/model/match_file.h"
#include "panels/place_provider.h"
#include "remote/connections/remote_folder.h"
#include "remote/plugins/plugin_use.h"

namespace fsplugin {

inline bool IsRealFolder(const FileData& entry) {
  return entry.IsDir() && !(entry.Flags & flag::kLink);
}

struct WalkStep {
  std::string path;
  const FileData& entry;
  std::string_view below;  // the end of the path: "" where the walk began, else "\sub\name"
};

struct TreeVisitor {
  std::function<CopyResult(const WalkStep&)> file;        // also every link
  std::function<CopyResult(const WalkStep&)> enter = {};  // anything but Done: the walk stays out
  // `inside` is the worst end of all in the folder; Failed too when it could not be listed whole.
  std::function<CopyResult(const WalkStep&, CopyResult inside)> leave = {};
};
// Goes on after failures, and gives the worst end.
CopyResult WalkEntry(PluginUse& plugin, const std::string& path, const FileData& entry,
                     const TreeVisitor& visitor);

// Passes over folders that cannot be listed. Nothing: it was cancelled.
std::optional<FolderSum> SumFsPluginSelection(PluginUse& plugin, std::string_view folder,
                                              std::span<const FileData> entries, std::int64_t cluster = 0);

struct PluginSearch {
  std::string folder;
  std::vector<std::string> selected = {};  // names in it; none: all
  const TMatchFile& matcher;
  std::function<void(FileData hit)> found;  // its name is its full path
};
// False: there is no such folder. What the plug-in cannot do is told through the host.
bool SearchInFsPlugin(const PluginSearch& search, Progress& progress, OperationHost* host);

}  // namespace fsplugin
