#include "remote/plugins/target_folders.h"

#include "foundation/text/path_text.h"
#include "remote/plugins/plugin_path.h"

namespace fsplugin {

using Match = remote::NameList::Match;

void TargetFolders::Folder::Add(const std::string& name, const FileFacts& file) {
  facts[name] = factsByKey[remote::RemoteKey(name)] = file;
}

TargetFolders::Folder* TargetFolders::Listed(std::string_view path) {
  const auto [known, added] = folders_.try_emplace(AddBackslash(path));
  std::optional<Folder>& folder = known->second;
  if (const auto listing = added ? plugin_.List(path) : std::nullopt) {
    folder.emplace();
    for (const FileData& entry : listing->entries) folder->Add(entry.Name, {entry.DateTime, entry.Size});
  }
  return folder ? &*folder : nullptr;
}

bool TargetFolders::Make(const std::string& folder) {
  if (plugin_.MakeDir(folder)) folders_.erase(AddBackslash(folder));
  return Listed(folder);
}

// Some plug-ins list a missing folder as an empty one.
bool TargetFolders::MakeIfMissing(const std::string& folder, std::string_view base) {
  const bool seen = folders_.contains(AddBackslash(folder));
  const Folder* listed = Listed(folder);
  if (seen || (listed && !listed->facts.empty()) || IsOrLiesIn(base, folder)) return listed;
  MakeIfMissing(std::string(DelBackslash(FolderOf(folder))), base);
  return Make(folder);
}

std::optional<TargetState> TargetFolders::StateOf(const std::string& path) {
  Folder* folder = Listed(FolderOf(path));
  if (!folder) return std::nullopt;
  const std::string name(NameOf(path));
  if (const auto same = folder->facts.find(name); same != folder->facts.end())
    return TargetState{Match::Exact, same->second};
  const auto other = folder->factsByKey.find(remote::RemoteKey(name));
  return other == folder->factsByKey.end() ? TargetState() : TargetState{Match::OtherCase, other->second};
}

bool TargetFolders::IsStill(const std::string& path, const FileFacts& shown) {
  Forget(path);
  return LookAlike(Facts(path), shown);
}

void TargetFolders::NoteWritten(const std::string& path, const FileFacts& facts) {
  if (Folder* folder = Listed(FolderOf(path))) folder->Add(std::string(NameOf(path)), facts);
}

void TargetFolders::Forget(const std::string& path) {
  folders_.erase(std::string(FolderOf(path)));
}

}  // namespace fsplugin
