#include "archives/packers/outside_unpacking.h"

#include <algorithm>
#include <map>

#include "archives/pack/sources.h"
#include "archives/packers/outside_packing.h"
#include "archives/packers/packer_run.h"
#include "archives/unpack/unpack_questions.h"
#include "foundation/files/file_system.h"
#include "foundation/text/path_text.h"

namespace archives {
namespace {

constexpr std::string_view kEverything = "*.*";

// Only then does the list of a whole archive say what is in it.
bool ListsEverything(const TableOfContents& contents) {
  return contents.Complete() && !contents.HeadersEncrypted() &&
         std::ranges::none_of(contents.Entries(), [](const ArchiveEntry& entry) {
           return entry.flags & (flag::kMultiVolume | flag::kContinued);
         });
}

std::string NameInTarget(const ArchiveEntry& entry, const UnpackRequest& request) {
  if (!request.withPaths) return std::string(NameOf(entry.name));
  const bool cut = !request.shownFolder.empty() && IsInsideFolder(entry.name, request.shownFolder);
  return entry.name.substr(cut ? request.shownFolder.size() + 1 : 0);
}

// One run takes all whose stored path is just where they go. The others go without paths, in one run for each
// folder: so no stored name chooses its own place.
PackError PlanRuns(const std::vector<const ArchiveEntry*>& entries, const UnpackRequest& request,
                   const PackerTask& common, Operation& operation, EntryTargets& targets,
                   std::vector<PackerTask>& runs) {
  // By folder, with paths or not. Inner folders come first: a link that a run makes may lie on their way.
  std::map<std::pair<std::string, bool>, std::vector<std::string>, std::greater<>> names;
  for (const ArchiveEntry* entry : entries) {
    if (entry->IsFolder() && !request.withPaths) continue;
    const std::string name = NameInTarget(*entry, request), stored = NameForPacker(*entry);
    EntryTarget target;
    if (targets.Make(common.folder, name, entry->IsFolder() ? EntryTargets::kFolder : EntryTargets::kFile,
                     target))
      return ShowUnpackError(operation.host, Result::CannotWrite, target.path), pack::kTold;
    if (entry->IsFolder()) continue;
    Entry old;
    const TargetAnswer answer =
        CheckUnpackOverwrite(operation, entry->AsFileData(), target.path, request.archive, false, old);
    if (answer == TargetAnswer::Stop) return pack::kDeclined;
    if (answer == TargetAnswer::Skip) continue;
    const bool inPlace = request.withPaths && stored == HostName(name);
    names[{inPlace ? common.folder : std::string(FolderOf(target.path)), inPlace}].push_back(stored);
  }
  for (auto& [way, list] : names) {
    PackerTask& run = runs.emplace_back(common);
    std::tie(run.folder, run.withPaths) = way;
    run.names = std::move(list);
  }
  return 0;
}

PackError Plan(const UnpackRequest& request, const TableOfContents& contents,
               const std::vector<const ArchiveEntry*>& wanted, Operation& operation, EntryTargets& targets,
               std::vector<PackerTask>& runs) {
  PackerTask task{.verb = request.target ? PackerVerb::Unpack : PackerVerb::Test,
                  .archive = request.archive,
                  .folder = request.target.value_or(std::string(FolderOf(request.archive))),
                  .options = request.options,
                  .password = request.password,
                  .withPaths = request.withPaths,
                  .volumes = IsMultiVolumeArchive(request.archive)};
  if (request.target && ForceCreateDir(*request.target) != 0)
    return ShowUnpackError(operation.host, Result::CannotWrite, *request.target), pack::kTold;
  const bool testsAll = !request.target && request.mask == kEverything;
  if (request.entries.empty() && (testsAll || task.volumes || !ListsEverything(contents))) {
    task.mask = request.mask == kEverything ? "" : request.mask;
    task.overwrite = operation.flags & overwrite::kAll;
    return runs.push_back(std::move(task)), 0;
  }
  if (request.target) return PlanRuns(wanted, request, task, operation, targets, runs);
  for (const ArchiveEntry* entry : wanted)
    if (!entry->IsFolder()) task.names.push_back(NameForPacker(*entry));
  if (!task.names.empty()) runs.push_back(std::move(task));
  return 0;
}

}  // namespace

UnpackResult::Outcome UnpackWithOutsidePacker(const UnpackRequest& request, const TableOfContents& contents,
                                              const std::vector<const ArchiveEntry*>& wanted,
                                              Operation& operation, EntryTargets& targets) {
  std::vector<PackerTask> runs;
  const int type = request.type;
  PackError error = Plan(request, contents, wanted, operation, targets, runs);
  for (std::size_t i = 0; i < runs.size() && !error; ++i)
    error = RunPacker(type, PackerProgramFor(type, runs[i].verb), runs[i], operation);
  targets.LinkMade();  // only the program knows whether it has
  const PackOutcome outcome = ShowZipError(operation.host, error, request.archive, type);
  return outcome == PackOutcome::Done     ? UnpackResult::Done
         : outcome == PackOutcome::Failed ? UnpackResult::Failed
                                          : UnpackResult::Cancelled;
}

}  // namespace archives
