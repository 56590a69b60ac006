// Deleting entries of a plug-in, and changing their attributes. For a worker.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "fileops/attributes.h"
#include "remote/plugins/plugin_walk.h"

namespace fsplugin {

// Of the entries of one folder.
class PluginDelete {
 public:
  // `files` were counted, for the bar; 0: they were not.
  PluginDelete(PluginUse& plugin, OperationHost& host, int files)
      : plugin_(plugin), host_(host), files_(files) {}
  // A file, a link or a whole folder, unless it has changed since it was listed. The user hears of every
  // failure.
  CopyResult Delete(const std::string& path, const FileData& entry);

 private:
  bool HasChanged(const std::string& path, const FileData& entry);
  CopyResult DeleteFile(const WalkStep& step);
  CopyResult RemoveFolder(const WalkStep& step, CopyResult inside);
  CopyResult TellFailure(std::string text, std::string caption);

  PluginUse& plugin_;
  OperationHost& host_;
  const std::int64_t files_;
  std::int64_t done_ = 0;
  std::optional<std::unordered_map<std::string, FileData>> now_;  // one new listing serves all entries
};

// Bits in `keep` stay as the listing has them, so they must be known.
bool ChangeMode(PluginUse& plugin, const std::string& path, const FileData& entry, int mode, int keep);
CopyResult ChangeAttributes(PluginUse& plugin, const std::string& path, const FileData& entry,
                            const AttributeChoices& choices);

}  // namespace fsplugin
