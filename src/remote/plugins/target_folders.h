// Tells what stands at the targets in a plug-in. Each folder that receives files is listed once for an
// operation.
#pragma once

#include <map>
#include <string>
#include <unordered_map>

#include "fileops/job/overwrite.h"
#include "remote/plugins/plugin_use.h"
#include "remote/remote_names.h"

namespace fsplugin {

struct TargetState {
  remote::NameList::Match match = remote::NameList::Match::None;
  FileFacts facts = {.date = kNoDate};  // the size may be kSizeUnknown
};

inline bool LookAlike(const FileFacts& one, const FileFacts& other) {
  return one.size == other.size && one.date == other.date;
}

class TargetFolders {
 public:
  explicit TargetFolders(PluginUse& plugin) : plugin_(plugin) {}

  // Both give false when the folder cannot be listed afterwards.
  bool Make(const std::string& folder);
  bool MakeIfMissing(const std::string& folder, std::string_view base);  // and those between `base` and it

  std::optional<TargetState> StateOf(const std::string& path);  // nothing: its folder cannot be listed
  FileFacts Facts(const std::string& path) { return StateOf(path).value_or(TargetState()).facts; }
  bool IsStill(const std::string& path, const FileFacts& shown);  // in a new listing
  void NoteWritten(const std::string& path, const FileFacts& facts);
  void Forget(const std::string& path);  // what the folder of that path holds

 private:
  struct Folder {
    std::unordered_map<std::string, FileFacts> facts, factsByKey;
    void Add(const std::string& name, const FileFacts& file);
  };
  Folder* Listed(std::string_view folder);

  PluginUse& plugin_;
  std::map<std::string, std::optional<Folder>> folders_;  // with a final backslash
};

}  // namespace fsplugin
