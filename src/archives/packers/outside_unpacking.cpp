#include "archives/packers/outside_unpacking.h"

#include <algorithm>
#include <map>

#include "archives/pack/sources.h"
#include "archives/packers/outside_packing.h"
#include "archives/packers/packer_run.h"
#include "archives/password_spellings.h"
#include "archives/unpack/entry_folders.h"
#include "archives/unpack/unpack_questions.h"
#include "fileops/copy/copy_file.h"
#include "fileops/copy/target_place.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/files/tree_walk.h"
#include "foundation/files/work_folder.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"

namespace archives {
namespace {

constexpr std::string_view kEverything = "*.*";

// Whether the table of contents names all files that the program will unpack.
bool ListsEverything(const TableOfContents& contents) {
  return contents.Complete() && !contents.HeadersEncrypted() &&
         std::ranges::none_of(contents.Entries(), [](const ArchiveEntry& entry) {
           return entry.flags & (flag::kMultiVolume | flag::kContinued);
         });
}

bool NoteFolders(const UnpackRequest& request, const std::vector<const ArchiveEntry*>& entries,
                 Operation& operation) {
  EntryFolders folders(operation, *request.target);
  return std::ranges::all_of(entries, [&](const ArchiveEntry* entry) {
    return folders.Note(request.NameInTarget(entry->name), KindOfTarget(*entry));
  });
}

PackError TellNotWritten(OperationHost& host, std::string_view path) {
  return Refuse(host, FormatText(text::kErrorWritingFile, ShortPath(path)));
}

// One run unpacks all entries whose stored path is the one that they shall get. The others are unpacked
// without paths, in one run for each folder, so that no stored path decides where a file goes.
PackError PlanRuns(const std::vector<const ArchiveEntry*>& entries, const UnpackRequest& request,
                   const PackerTask& common, Operation& operation, EntryTargets& targets,
                   std::vector<PackerTask>& runs) {
  // By folder, with paths or not. Inner folders come first: a link that a run makes may lie above them.
  std::map<std::pair<std::string, bool>, std::vector<std::string>, std::greater<>> names;
  for (const ArchiveEntry* entry : entries) {
    if (entry->IsFolder() && !request.withPaths) continue;
    const std::string_view name = request.NameInTarget(entry->name);
    const std::string stored = NameForPacker(*entry);
    EntryTarget target;
    const IoError unmade = targets.Make(common.folder, name, KindOfTarget(*entry), target);
    if (unmade && !target.told) return TellNotWritten(operation.host, target.path);
    if (unmade || entry->IsFolder()) continue;
    const bool inPlace = request.withPaths && stored == HostName(name);
    names[{inPlace ? common.folder : std::string(FolderOf(target.path)), inPlace}].push_back(stored);
  }
  for (auto& [place, list] : names) {
    PackerTask& run = runs.emplace_back(common);
    std::tie(run.folder, run.withPaths) = place;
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
    return TellNotWritten(operation.host, *request.target);
  const bool testsAll = !request.target && request.mask == kEverything;
  if (request.entries.empty() && (testsAll || task.volumes || !ListsEverything(contents))) {
    task.mask = request.mask == kEverything ? "" : request.mask;
    return runs.push_back(std::move(task)), 0;
  }
  if (request.target) return PlanRuns(wanted, request, task, operation, targets, runs);
  for (const ArchiveEntry* entry : wanted)
    if (!entry->IsFolder()) task.names.push_back(NameForPacker(*entry));
  if (!task.names.empty()) runs.push_back(std::move(task));
  return 0;
}

// The file that the program has unpacked as `from`.
PackError Place(const std::string& from, const FileData& file, std::string target, const PackerTask& run,
                Operation& operation) {
  for (;;) {
    TargetPlace place{.action = TargetPlace::Replace, .checkedMs = 0};
    Entry unpacked;
    const FileTime time = Stat(from, unpacked) ? 0 : unpacked.modified;
    const TargetAnswer answer =
        CheckUnpackOverwrite(operation, file, time, target, run.archive, false, place.old);
    if (answer == TargetAnswer::Stop) return pack::kDeclined;
    if (answer == TargetAnswer::Skip) return 0;
    HeldPath held;
    if (HoldTarget(operation, target, held)) return pack::kDeclined;
    const bool isNew = answer == TargetAnswer::New;
    const auto move = [&](const std::string& file) {
      return isNew ? Rename(file, held.Reach())
                   : ChangeTarget(operation, held, place, [&] { return Replace(file, held.Reach(), true); });
    };
    IoError error = move(from);
    if (error == io::kOtherVolume) {
      const std::string copy = HiddenNameBeside(target);
      if (CopyOneFile(operation, from, copy).result == kDone) error = move(copy);
      (void)Remove(copy, true);
    }
    if (!error) return 0;
    if (isNew || !IsNameTaken(error)) return TellNotWritten(operation.host, target);
  }
}

// Called after all that lies in the folder: its mode may forbid writing, and each new entry changes its date.
void FinishFolder(const std::string& folder, const Entry& unpacked) {
  constexpr std::uint32_t kInherited = 02000;
  Entry made;
  if (Stat(folder, made) != 0) return;
  (void)SetTime(folder, unpacked.modified);
  (void)SetMode(folder, made.mode & (unpacked.mode | kInherited));
}

PackError PlaceAll(const std::string& from, const PackerTask& run, Operation& operation,
                   EntryTargets& targets) {
  PackError first = 0;
  EntryFolders folders(operation, run.folder);
  TreeWalk walk(from);
  while (const TreeStep* step = walk.Next()) {
    if (step->depth == 0) continue;
    const FileData file{.Name = step->path.substr(from.size() + 1),
                        .Size = static_cast<std::int64_t>(step->entry.size),
                        .DateTime = FileTimeToPacked(step->entry.modified)};
    const bool isFolder = step->kind == TreeStep::Folder || step->kind == TreeStep::FolderEnd;
    if (step->kind == TreeStep::Folder) walk.Folder()->Unlock();
    EntryTarget target;
    PackError error = 0;
    const IoError unmade =
        folders.Make(targets, file.Name, isFolder ? EntryTargets::kFolder : EntryTargets::kFile, target);
    if (unmade == io::kAborted) return pack::kDeclined;
    if (unmade)
      error = target.told ? 0 : TellNotWritten(operation.host, target.path);
    else if (!isFolder)
      error = Place(step->path, file, target.path, run, operation), folders.CheckAgain();
    else if (target.made && step->kind == TreeStep::FolderEnd)
      FinishFolder(target.path, step->entry);
    if (step->entry.link) targets.LinkMade();
    if (error == pack::kDeclined) return error;
    first = first ? first : error;
  }
  return first;
}

// Without a sticky bit, they could put a link in the place of the folder or of one above.
bool OthersMayRename(std::string_view folder) {
  constexpr std::uint32_t kOthersMayWrite = 022, kSticky = 01000;
  for (Entry entry; Stat(folder, entry) == 0; folder = FolderOf(DelBackslash(folder))) {
    if ((entry.mode & kOthersMayWrite) && !(entry.mode & kSticky)) return true;
    if (IsRootPath(folder)) break;
  }
  return false;
}

// In an empty folder: in the target the program would replace whatever has come there meanwhile.
PackError UnpackBeside(int type, const PackerTask& run, Operation& operation, EntryTargets& targets) {
  PackerTask task = run;
  const WorkFolder own = OthersMayRename(run.folder) ? WorkFolder::Create() : WorkFolder();
  task.folder = own.Path().empty() ? HiddenNameBeside(AddBackslash(run.folder) + "x") : own.Path();
  if (own.Path().empty() && MakeDir(task.folder, 0700)) return TellNotWritten(operation.host, run.folder);
  PackError error = RunPacker(type, PackerProgramFor(type, run.verb), task, operation);
  if (!error) {
    error = PlaceAll(task.folder, run, operation, targets);
  } else if (error == pack::kTold) {  // what has come may be damaged
    const std::uint32_t flags = std::exchange(operation.flags, overwrite::kSkipExisting);
    (void)PlaceAll(task.folder, run, operation, targets);
    operation.flags = flags;
  }
  if (own.Path().empty()) WipeFolder(task.folder);
  return error;
}

}  // namespace

UnpackResult::Outcome UnpackWithOutsidePacker(const UnpackRequest& request, const TableOfContents& contents,
                                              const std::vector<const ArchiveEntry*>& wanted,
                                              Operation& operation, EntryTargets& targets) {
  std::vector<PackerTask> runs;
  const int type = request.type;
  if (request.target && !NoteFolders(request, wanted, operation)) return UnpackResult::Cancelled;
  PackError error = Plan(request, contents, wanted, operation, targets, runs);
  for (std::size_t i = 0; i < runs.size() && !error; ++i)
    error = request.target ? UnpackBeside(type, runs[i], operation, targets)
                           : RunPacker(type, PackerProgramFor(type, runs[i].verb), runs[i], operation);
  const PackOutcome outcome = ShowZipError(operation.host, error, request.archive, type);
  return outcome == PackOutcome::Done     ? UnpackResult::Done
         : outcome == PackOutcome::Failed ? UnpackResult::Failed
                                          : UnpackResult::Cancelled;
}

// For ARJ alone: the others tell a wrong password by themselves, or are solid and would take long.
bool OutsidePackerTakesPassword(UnpackRequest& request, const std::vector<const ArchiveEntry*>& wanted,
                                Progress& progress) {
  const ArchiveEntry* smallest = nullptr;
  for (const ArchiveEntry* entry : wanted)
    if ((entry->flags & flag::kEncrypted) && entry->size > 0 && (!smallest || entry->size < smallest->size))
      smallest = entry;
  if (request.type != kArj || !smallest || IsMultiVolumeArchive(request.archive)) return true;
  PackerTask test{.verb = PackerVerb::Test,
                  .archive = request.archive,
                  .folder = std::string(FolderOf(request.archive)),
                  .names = {NameForPacker(*smallest)}};
  for (const std::string& spelling : PasswordSpellings(request.password)) {
    test.password = spelling;
    if (!PackerTakesPassword(PackerProgramFor(kArj, PackerVerb::Test), test, progress)) continue;
    request.password = spelling;
    return true;
  }
  return false;
}

}  // namespace archives
