#include "tools/split/erase_disk.h"

#include <algorithm>

#include "fileops/delete/parallel_delete.h"
#include "foundation/files/drives.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr std::size_t kMostListed = 511;  // characters

std::vector<Entry> EntriesOf(const std::string& folder) {
  std::vector<Entry> entries;
  DirReader reader;
  if (reader.Open(folder) != 0) return entries;
  for (Entry entry; reader.Next(entry) == 0;)
    if (!IsDotDir(entry.name)) entries.push_back(entry);
  return entries;
}

std::string ListOf(const std::vector<Entry>& entries) {
  std::string list;
  for (const Entry& entry : entries) {
    if (!list.empty()) list += ", ";
    list += entry.IsFolder() ? "[" + DisplayName(entry.name) + "]" : DisplayName(entry.name);
    if (CharacterCount(list) > kMostListed) return std::string(FirstCharacters(list, kMostListed)) + "...";
  }
  return list;
}

bool Holds(const std::string& folder, const std::function<bool(const Entry&)>& wanted) {
  for (TreeWalk walk(folder, {.enterStart = true}); const TreeStep* step = walk.Next();)
    if (step->kind == TreeStep::File && wanted(step->entry)) return true;
  return false;
}

bool Erase(const std::string& path, const Entry& entry, Progress& progress) {
  if (!progress.GoOn()) return false;
  if (!entry.IsFolder() || entry.link) return Remove(path, true) == 0;
  if (IsMounted(path)) return false;
  SweepTree(path, progress.StopToken(), [](int) {});
  const IoError error = RemoveDir(path);
  return error == 0 || error == io::kNotFound;
}

}  // namespace

bool IsRemovable(std::string_view path) {
  return GetPathDriveType(path) == VolumeKind::Removable;
}

Erased EraseTargetDisk(const std::string& folder, const std::function<bool(const Entry&)>& isProtected,
                       OperationHost& host, Progress& progress) {
  // The disk may be changed while the question is open: "Yes" counts only for what was shown.
  for (std::vector<Entry> agreed; IsRemovable(folder);) {
    const std::vector<Entry> entries = EntriesOf(folder);
    if (entries.empty()) break;
    if (Holds(folder, isProtected)) return Erased::Protected;
    const auto isAsShown = [](const Entry& now, const Entry& shown) {
      return now.name == shown.name && Unchanged(shown, now);
    };
    if (std::ranges::equal(entries, agreed, isAsShown)) {
      const auto erase = [&](const Entry& entry) { return Erase(folder + entry.name, entry, progress); };
      return std::ranges::all_of(entries, erase) ? Erased::GoOn : Erased::Stop;
    }
    const int answer = host.Box({.text = LoadLangString(text::kEraseFilesOnDisk) + ListOf(entries),
                                 .caption = LoadLangString(text::kSplit),
                                 .buttons = BoxButtons::YesNoCancel,
                                 .icon = BoxIcon::Question});
    if (answer != kYes && answer != kNo) return Erased::Stop;
    agreed = answer == kYes ? entries : std::vector<Entry>();
  }
  return Erased::GoOn;
}

}  // namespace tools
