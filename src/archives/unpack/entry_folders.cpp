#include "archives/unpack/entry_folders.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "platform/clock.h"

namespace archives {

namespace {
constexpr int kCheckHoldsMs = 200;  // no question is answered sooner

// With a final delimiter; of a folder itself.
std::string FolderFor(const std::string& target, EntryTargets::Kind kind) {
  return std::string(FolderOf(kind == EntryTargets::kFolder ? target + '\\' : target));
}
}  // namespace

EntryFolders::EntryFolders(Operation& operation, std::string_view target)
    : operation_(operation), target_(AddBackslash(target)) {}

// From the top down. Above a known folder all are known.
std::vector<std::string_view> EntryFolders::FoldersNotIn(const Folders& known, std::string_view path) const {
  std::vector<std::string_view> folders;
  for (; path.size() >= target_.size() && !known.contains(path); path = FolderOf(DelBackslash(path)))
    folders.push_back(path);
  std::ranges::reverse(folders);
  return folders;
}

bool EntryFolders::Note(std::string_view name, EntryTargets::Kind kind) {
  const std::string lowest = FolderFor(target_ + std::string(name), kind);
  for (const std::string_view folder : FoldersNotIn(noted_, lowest)) {
    if (!operation_.GoOn()) return false;
    operation_.targetFolders.NoteIfNew(folder);
    noted_.emplace(folder);
  }
  return true;
}

IoError EntryFolders::Make(EntryTargets& targets, std::string_view name, EntryTargets::Kind kind,
                           EntryTarget& target) {
  if (NowMs() - checkedMs_ >= kCheckHoldsMs) {
    unchanged_.clear();
    checkedMs_ = NowMs();
  }
  const std::string lowest = FolderFor(target_ + std::string(name), kind);
  const std::vector<std::string_view> unchecked = FoldersNotIn(unchanged_, lowest);
  for (const std::string_view folder : unchecked) {
    if (!operation_.GoOn()) return io::kAborted;
    if (operation_.targetFolders.Swapped(folder)) {
      Warn(operation_.host, FormatText(text::kTargetFolderSwapped, ShortPath(folder)));
      return io::kAborted;
    }
    unchanged_.emplace(folder);
  }
  if (IoError error = targets.Make(target_, name, kind, target)) return error;
  // Notes the folders that are new, and those that bear another name than the archive gives them because the
  // volume refuses that one.
  const std::string made = FolderFor(target.path, kind);
  if (unchecked.empty() && made == lowest && made.size() <= target.stood) return 0;
  for (std::string_view folder = made; folder.size() >= target_.size();
       folder = FolderOf(DelBackslash(folder)))
    if (folder.size() > target.stood)
      operation_.targetFolders.Note(folder, false);
    else
      operation_.targetFolders.NoteIfNew(folder);
  return 0;
}

}  // namespace archives
