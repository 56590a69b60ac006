#include "archives/unpack/target_ways.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"

namespace archives {

namespace {
constexpr int kLookHoldsMs = 200;  // nobody answers a question sooner

// With a final delimiter; of a folder itself.
std::string FolderFor(const std::string& target, EntryTargets::Kind kind) {
  return std::string(FolderOf(kind == EntryTargets::kFolder ? target + '\\' : target));
}
}  // namespace

TargetWays::TargetWays(Operation& operation, std::string_view target)
    : operation_(operation), target_(AddBackslash(target)) {}

// From the top down. With a known folder all above it are known.
std::vector<std::string_view> TargetWays::NewOnWay(std::string_view path, const Folders& known) const {
  std::vector<std::string_view> folders;
  for (; path.size() >= target_.size() && !known.contains(path); path = FolderOf(DelBackslash(path)))
    folders.push_back(path);
  std::ranges::reverse(folders);
  return folders;
}

bool TargetWays::Note(std::string_view name, EntryTargets::Kind kind) {
  const std::string way = FolderFor(target_ + std::string(name), kind);
  for (const std::string_view folder : NewOnWay(way, noted_)) {
    if (!operation_.GoOn()) return false;
    operation_.targetFolders.NoteIfNew(folder);
    noted_.emplace(folder);
  }
  return true;
}

IoError TargetWays::Make(EntryTargets& targets, std::string_view name, EntryTargets::Kind kind,
                         EntryTarget& target) {
  if (NowMs() - lookedMs_ >= kLookHoldsMs) {
    inPlace_.clear();
    lookedMs_ = NowMs();
  }
  const std::string way = FolderFor(target_ + std::string(name), kind);
  const std::vector<std::string_view> unseen = NewOnWay(way, inPlace_);
  for (const std::string_view folder : unseen) {
    if (!operation_.GoOn()) return io::kAborted;
    if (operation_.targetFolders.Swapped(folder)) {
      TellUser(operation_.host, FormatText(text::kTargetFolderSwapped, ShortPath(folder)));
      return io::kAborted;
    }
    inPlace_.emplace(folder);
  }
  if (IoError error = targets.Make(target_, name, kind, target)) return error;
  // What is new, here or since the first look, and folders with another name than the entry's, as the volume
  // cannot hold that.
  const std::string made = FolderFor(target.path, kind);
  if (unseen.empty() && made == way && made.size() <= target.stood) return 0;
  for (std::string_view folder = made; folder.size() >= target_.size();
       folder = FolderOf(DelBackslash(folder)))
    if (folder.size() > target.stood)
      operation_.targetFolders.Note(folder, false);
    else
      operation_.targetFolders.NoteIfNew(folder);
  return 0;
}

}  // namespace archives
