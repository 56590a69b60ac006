#include "remote/plugins/plugin_walk.h"

#include <algorithm>
#include <set>

#include "foundation/files/drives.h"
#include "foundation/text/path_text.h"
#include "platform/paths.h"

namespace fsplugin {
namespace {

CopyResult Walk(PluginUse& plugin, const std::string& path, const FileData& entry, std::size_t start,
                const TreeVisitor& visitor) {
  if (!plugin.GoOn()) return kStopped;
  const WalkStep step{path, entry, std::string_view(path).substr(start)};
  if (!IsRealFolder(entry)) return visitor.file(step);
  if (const CopyResult end = visitor.enter ? visitor.enter(step) : kDone; end != kDone) return end;

  PluginListing listing = plugin.List(path).value_or(PluginListing{.complete = false});
  std::ranges::stable_partition(listing.entries, std::not_fn(IsRealFolder));
  CopyResult inside = listing.complete ? kDone : kFailed;
  for (const FileData& each : listing.entries)
    if (inside != kStopped)
      inside = std::max(inside, Walk(plugin, path + "\\" + each.Name, each, start, visitor));
  if (inside == kStopped || !plugin.GoOn()) return kStopped;
  return visitor.leave ? visitor.leave(step, inside) : inside;
}

bool Matches(PluginUse& plugin, const WalkStep& step, const TMatchFile& matcher) {
  if (step.entry.IsDir() && (matcher.FindText || matcher.DupeFinder)) return false;
  WorkFolder folder;
  const auto fetch = [&]() -> std::string {
    folder = WorkFolder::Create();
    const std::string copy = folder.Path() + "\\contents";
    plugin.caller.onPercent = [&progress = plugin.caller.progress, path = step.path](int percent) {
      progress.Text(std::to_string(percent) + " % " + path);
    };
    const bool whole = !folder.Path().empty() &&
                       plugin.Get(step.path, step.entry, copy, {.overwrite = true}) == FileResult::Done;
    plugin.caller.onPercent = {};
    return whole ? copy : "";
  };
  return matcher.Match(step.entry, {fetch, [&] { return !plugin.GoOn(); }}) && plugin.GoOn();
}

}  // namespace

CopyResult WalkEntry(PluginUse& plugin, const std::string& path, const FileData& entry,
                     const TreeVisitor& visitor) {
  const CopyResult end = Walk(plugin, path, entry, path.size(), visitor);
  return end == kFailed && !plugin.GoOn() ? kStopped : end;
}

std::optional<FolderSum> SumFsPluginSelection(PluginUse& plugin, std::string_view folder,
                                              std::span<const FileData> entries, std::int64_t cluster) {
  constexpr std::int64_t kMost = std::int64_t{1} << 56;  // whatever sizes it tells, sums and percentages hold
  FolderSum sum;
  const auto add = [&](const WalkStep& step) {
    const std::int64_t size = std::min(step.entry.SizeForSum(), kMost);
    sum.size = std::min(sum.size + size, kMost);
    sum.inClusters = std::min(sum.inClusters + ClusteredSize(size, cluster), kMost);
    ++sum.files;
    return kDone;
  };
  const auto show = [&](const WalkStep& step) {
    plugin.caller.progress.Text(DisplayName(step.path));
    return kDone;
  };
  for (const FileData& entry : entries)
    if (WalkEntry(plugin, AddBackslash(folder) + entry.Name, entry, {add, show}) == kStopped)
      return std::nullopt;
  return sum;
}

bool SearchInFsPlugin(const PluginSearch& search, Progress& progress, OperationHost* host) {
  const TMatchFile& matcher = search.matcher;
  PluginUse plugin(search.folder, progress, host);
  if (!plugin) return !progress.GoOn();
  if ((matcher.FindText && !plugin.Functions().FsGetFile) ||
      (matcher.DupeFinder && matcher.DupeSameContents)) {
    if (host) ShowNotSupported(*host);
    return true;
  }
  const StatusFrame status(plugin, search.folder, matcher.FindText ? FS_OP_SEARCH_TEXT : FS_OP_SEARCH);
  std::optional<PluginListing> listing = plugin.List(search.folder);
  if (!listing) return !progress.GoOn();

  const auto test = [&](const WalkStep& step) {
    if (!Matches(plugin, step, matcher)) return kDone;
    FileData hit = step.entry;
    hit.Name = step.path;
    search.found(std::move(hit));
    return kDone;
  };
  const auto enter = [&](const WalkStep& step) {
    test(step);
    progress.Text(step.path);
    return matcher.MatchDirName(step.entry.Name) ? kDone : kSkipped;
  };
  const std::set<std::string> selected(search.selected.begin(), search.selected.end());
  std::ranges::stable_partition(listing->entries, std::not_fn(IsRealFolder));
  for (const FileData& entry : listing->entries)
    if (selected.empty() || selected.contains(entry.Name))
      WalkEntry(plugin, AddBackslash(search.folder) + entry.Name, entry, {test, enter});
  return true;
}

}  // namespace fsplugin
