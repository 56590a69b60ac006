#include "mainwin/dragging/arriving_files.h"

#include <chrono>
#include <thread>

#include "foundation/files/entry_target.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"

namespace {

constexpr std::chrono::milliseconds kLook{50};
constexpr int kQuietLooks = 8;

struct Contents {
  std::vector<std::string> paths;  // right in the folder
  std::size_t entries = 0;
  std::uint64_t bytes = 0;
  bool operator==(const Contents&) const = default;
};

bool IsBeingWritten(const TreeStep& file) {
  File open;
  return open.Open(file.Held().Reach(), Access::Read) == 0 && open.IsBeingWritten();
}

Contents Look(const std::string& folder, bool& writing) {
  Contents contents;
  for (TreeWalk walk(folder); const TreeStep* step = walk.Next();) {
    if (step->kind == TreeStep::FolderEnd || step->depth == 0) continue;
    if (step->depth == 1) contents.paths.push_back(step->path);
    ++contents.entries;
    if (step->kind != TreeStep::File || step->entry.link) continue;
    contents.bytes += step->entry.size;
    writing = writing || IsBeingWritten(*step);
  }
  return contents;
}

}  // namespace

std::string PathForArriving(const std::string& folder, std::string_view name) {
  EntryTargets targets;
  EntryTarget target;
  const std::string clean = CleanEntryName(name, false);
  return targets.Make(folder, NameOf(clean), EntryTargets::kFile, target) == 0 ? target.path : "";
}

std::vector<std::string> WaitForArriving(const std::string& folder, Progress& progress) {
  Contents before;
  for (int quiet = 0; progress.GoOn(); std::this_thread::sleep_for(kLook)) {
    bool writing = false;
    Contents now = Look(folder, writing);
    quiet = !writing && !now.paths.empty() && now == before ? quiet + 1 : 0;
    if (quiet == kQuietLooks) return now.paths;
    before = std::move(now);
  }
  return {};
}
