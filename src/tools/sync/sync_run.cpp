#include "tools/sync/sync_run.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "fileops/delete/delete_plan.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/look_up.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/name_order.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/tree/tree_cache.h"
#include "platform/desktop/trash.h"
#include "platform/files/entry.h"
#include "tools/sync/fresh_copies.h"

namespace tools {

namespace {

std::vector<int> RowsWith(const TreeComparison& comparison, std::span<const int> rows, Direction direction) {
  std::vector<int> taken;
  std::ranges::copy_if(rows, std::back_inserter(taken),
                       [&](int row) { return comparison.rows[row].direction == direction; });
  return taken;
}

// Those of the doomed rows whose files bear the name of a folder that the copies need.
std::vector<int> InTheWay(const TreeComparison& comparison, std::span<const int> doomed,
                          std::span<const int> copied) {
  std::unordered_set<std::string_view> folders;
  for (const int row : copied) {
    std::string_view folder = comparison.rows[row].files[kRight].name;
    while (!(folder = DelBackslash(FolderOf(folder))).empty() && folders.insert(folder).second) continue;
  }
  std::vector<int> taken;
  std::ranges::copy_if(doomed, std::back_inserter(taken),
                       [&](int row) { return folders.contains(comparison.rows[row].files[kRight].name); });
  return taken;
}

// The compared side itself, unless another place was typed. Null: the user has been told why not.
std::shared_ptr<SyncSide> TargetOf(const TreeComparison& comparison, Side to, const std::string& typed,
                                   OperationHost& host) {
  const SyncSide& source = *comparison.sides[Other(to)];
  std::shared_ptr<SyncSide> target = typed.empty() ? comparison.sides[to] : OpenTarget(typed);
  if (target && target->base.FullPath() == comparison.sides[to]->base.FullPath())
    target = comparison.sides[to];
  // One that was listed and is gone is not made anew: its drive has been removed.
  if (target == comparison.sides[to] && target->IsFolder() && !IsDirectory(target->base.path)) target.reset();
  if (target && (source.IsFolder() || target->IsFolder())) return target;
  if (target && !CanBeCompared(source, *target)) return TellUnsupportedPair(host), nullptr;
  host.Box({.text = LoadLangString(target        ? text::kNoCopyFromZipToZip
                                   : to == kLeft ? text::kLeftPathInvalid
                                                 : text::kRightPathInvalid),
            .caption = LoadLangString(text::kSynchronize),
            .icon = BoxIcon::Warning});
  return nullptr;
}

// A folder that holds nothing but folders makes way for a file of its name.
void ClearWay(const std::string& path, const Operation& operation) {
  if (Entry there; StatItself(path, there) || !there.IsFolder() || there.link) return;
  const std::optional<HeldPath> held = operation.targetFolders.HoldUnlessSwapped(path);
  if (!held) return;
  const TreeOptions options{.stop = operation.progress->StopToken(), .namesOnly = true};
  for (TreeWalk walk(*held, options); const TreeStep* step = walk.Next();)
    if (step->kind == TreeStep::File || step->kind == TreeStep::Failed || walk.Folder()->IsMounted()) return;
  for (TreeWalk walk(*held, options); const TreeStep* step = walk.Next();)
    if (step->kind == TreeStep::FolderEnd && RemoveDir(step->Held().Reach()) == 0) NoteDeletedDir(step->path);
}

bool Copy(const TreeComparison& comparison, std::span<const int> rows, Side from, SyncSide& target,
          SyncRun& run) {
  const Side to = Other(from);
  const bool compared = &target == comparison.sides[to].get();
  std::vector<Transfer> transfers;
  std::int64_t bytes = 0;
  for (const int index : rows) {
    const SyncRow& row = comparison.rows[index];
    const std::string& name = row.files[compared ? to : from].name;
    transfers.push_back({row.files[from], name,
                         !compared      ? 0
                         : row.IsPair() ? name.size()
                                        : row.existingLength,
                         compared && !row.IsPair(), compared && row.IsPair() ? &row.files[to] : nullptr});
    bytes += std::max<std::int64_t>(row.files[from].size, 0);
    const bool mayStandInWay = compared && !row.IsPair() && row.existingLength == FolderOf(name).size();
    if (target.IsFolder() && mayStandInWay) ClearWay(target.PathOf(name), run.operation);
  }
  run.operation.progress->Action(LoadLangString(from == kLeft ? text::kLeftToRight : text::kRightToLeft));
  run.operation.progress->Total(bytes);
  run.operation.doneBytes = 0;
  SyncSide& source = *comparison.sides[from];
  NoteFreshCopies(transfers, source, target, comparison.begun);
  const bool done = source.IsFolder() ? target.Put(transfers, source.base.FullPath(), run)
                                      : source.Fetch(transfers, target.base.FullPath(), run);
  if (done) ForgetFreshCopies(transfers, source, target, comparison.begun, run);
  return done;
}

bool DeleteRows(const TreeComparison& comparison, std::span<const int> rows, Side side, SyncRun& run) {
  Operation& operation = run.operation;
  std::vector<SyncFile> files;
  for (const int row : rows)
    if (comparison.rows[row].has[side]) files.push_back(comparison.rows[row].files[side]);
  if (files.empty()) return true;
  const std::string caption = LoadLangString(text::kDeleteAction);
  const std::string question = LoadLangString(side == kLeft ? text::kLeftHeading : text::kRightHeading) +
                               FormatText(text::kReallyDeleteSeveral, files.size());
  if (const int answer = operation.host.Box({question, caption, BoxButtons::YesNo, BoxIcon::Question});
      answer != kYes)
    return answer == kNo;
  operation.progress->Action(caption);
  operation.progress->Total(0);
  operation.progress->BeginFile(operation.doneBytes = 0, 0);
  operation.flags |= DeleteFlags();
  return comparison.sides[side]->Delete(files, run);
}

// Lists each folder on the left that lacks one of the doomed files once more. Where it is not listed as
// before, they stay. False: the run ends.
bool SpareDoubtful(const TreeComparison& comparison, std::vector<int>& doomed, SyncRun& run) {
  const auto folderOf = [&](int index) {
    const SyncRow& row = comparison.rows[index];
    return row.files[kLeft].name.substr(0, row.existingLength);
  };
  std::map<std::string, std::vector<std::string>> lacking;  // by folder
  for (const int index : doomed) {
    const std::string &name = comparison.rows[index].files[kLeft].name, folder = folderOf(index);
    if (name.find('\\', folder.size()) == name.npos)
      lacking[folder].push_back(name.substr(folder.size()));
    else
      lacking[folder];
  }
  std::set<std::string> doubtful;
  std::string first;
  for (const auto& [folder, names] : lacking) {
    if (!run.operation.progress->GoOn()) break;
    const std::string path = comparison.sides[kLeft]->ListedOtherwise(folder, names, run);
    if (!path.empty()) doubtful.insert(folder);
    if (first.empty()) first = path;
  }
  std::erase_if(doomed, [&](int index) { return doubtful.contains(folderOf(index)); });
  if (!run.operation.progress->GoOn()) return false;
  return first.empty() || AskUser(run.operation.host, FormatText(text::kListedDifferently, ShortPath(first)),
                                  LoadLangString(buttons::SkipCancel::kText)) == buttons::SkipCancel::kSkip;
}

// Links count as files. Mounted folders, unreadable ones, the trash, the left base and what is a folder on
// the left, too, stay.
void DeleteEmptyDirs(const TreeComparison& comparison, Progress& progress) {
  const auto& selected = comparison.request.rules.selected;
  Entry leftBase;
  const bool leftIsThere =
      comparison.sides[kLeft]->IsFolder() && Stat(comparison.sides[kLeft]->base.path, leftBase) == 0;
  const std::string& base = comparison.sides[kRight]->base.path;
  TreeWalk walk(base, {.stop = progress.StopToken(), .namesOnly = true, .enterStart = true});
  while (const TreeStep* step = walk.Next()) {
    if (step->depth == 0) continue;
    if (Entry folder; step->kind == TreeStep::Folder) {
      if ((step->depth == 1 && !selected.empty() && !selected.contains(step->entry.name)) ||
          IsTrash(step->path) || walk.Folder()->IsMounted() || walk.Folder()->Stat(folder) ||
          (leftIsThere && folder.volume == leftBase.volume && folder.inode == leftBase.inode))
        walk.SkipFolder();
    } else if (step->kind == TreeStep::FolderEnd && step->complete) {
      const HeldPath held = step->Held();
      if (leftIsThere &&
          IsDirectory(comparison.sides[kLeft]->PathOf(step->path.substr(AddBackslash(base).size()))))
        continue;
      if (StatItself(held.Reach(), folder) == 0 && !folder.link && RemoveDir(held.Reach()) == 0)
        NoteDeletedDir(step->path);
    }
  }
}

// What looks newer only because a server lists the times of another zone must not go over what is newer.
bool AreTimesInStep(TreeComparison& comparison, std::span<const int> rows, Operation& operation) {
  double& known = comparison.request.hourOffset;
  for (const std::shared_ptr<SyncSide>& side : comparison.sides) {
    const std::optional<double> offset = side->HourOffset(operation, known);
    if (offset == known || !operation.progress->GoOn()) continue;
    if (!offset) {
      const auto replaces = [&](int row) {
        return comparison.rows[row].IsPair() && comparison.rows[row].direction != Direction::None;
      };
      if (side->base.Kind() == PlaceKind::Connection && std::ranges::any_of(rows, replaces) &&
          operation.host.Box({FormatText(text::kUnknownTimeZone, HoursText(known)), "Zarvane",
                              BoxButtons::YesNo, BoxIcon::Question, 2}) != kYes)
        return false;
      continue;
    }
    known = *offset;
    Warn(operation.host, FormatText(text::kOtherTimeZone, HoursText(known)));
    return false;
  }
  return operation.progress->GoOn();
}

}  // namespace

std::vector<Direction> StepsOfRun(const SyncChoices& choices, PlaceKind right) {
  using enum Direction;
  // An archive is read before it changes. On a server nothing goes before the rest has arrived.
  std::vector steps = right == PlaceKind::Archive  ? std::vector{ToLeft, DeleteRight, ToRight}
                      : right == PlaceKind::Folder ? std::vector{DeleteRight, ToRight, ToLeft}
                                                   : std::vector{ToRight, ToLeft, DeleteRight};
  std::erase_if(steps, [&](Direction step) {
    return !(step == DeleteRight ? choices.deletes : choices.copyFrom[step == ToRight ? kLeft : kRight]);
  });
  return steps;
}

bool DeleteSideFiles(const TreeComparison& comparison, std::span<const int> rows, Side side,
                     bool invertsTrash, Operation& operation) {
  SyncRun run{.operation = operation,
              .recycle = UsesTrash(invertsTrash),
              .hourOffset = comparison.request.hourOffset};
  return DeleteRows(comparison, rows, side, run);
}

bool Synchronize(TreeComparison& comparison, std::span<const int> rows, const SyncChoices& choices,
                 Operation& operation) {
  if (!comparison.request.rules.ignoreDates && !AreTimesInStep(comparison, rows, operation)) return false;
  // Both targets are checked before anything changes.
  std::array<std::shared_ptr<SyncSide>, 2> targets;
  for (const Side from : kSides)
    if (choices.copyFrom[from] && !RowsWith(comparison, rows, AwayFrom(from)).empty())
      if (!(targets[from] = TargetOf(comparison, Other(from), choices.targets[Other(from)], operation.host)))
        return false;

  operation.targetFolders.Add(comparison.places);
  operation.copyAccess = choices.copyAccess;
  operation.flags =
      choices.confirm ? 0 : GetOverwriteFlags() | overwrite::kAll | overwrite::kReadOnly | overwrite::kHidden;
  SyncRun run{.operation = operation,
              .transferMode = choices.transferMode,
              .lowerCase = choices.lowerCase,
              .keepsDatesInStep = !comparison.request.rules.ignoreDates,
              .recycle = UsesTrash(choices.invertsTrash),
              .takesAll = comparison.request.subfolders && MaskList(comparison.request.masks).TakesAllFiles(),
              .hourOffset = comparison.request.hourOffset};
  const auto removeFromRight = [&](std::span<const int> doomed) {
    return DeleteRows(comparison, doomed, kRight, run);
  };
  const std::vector<Direction> steps = StepsOfRun(choices, comparison.sides[kRight]->base.Kind());
  std::vector<int> doomed =
      choices.deletes ? RowsWith(comparison, rows, Direction::DeleteRight) : std::vector<int>();
  if (!SpareDoubtful(comparison, doomed, run)) return false;
  if (steps.size() > 1 && steps.front() == Direction::ToRight && steps.back() == Direction::DeleteRight) {
    const std::vector<int> first =
        InTheWay(comparison, doomed, RowsWith(comparison, rows, Direction::ToRight));
    if (!removeFromRight(first)) return false;
    std::erase_if(doomed, [&](int row) { return std::ranges::binary_search(first, row); });
  }
  for (const Direction step : steps) {
    const std::vector<int> taken = step == Direction::DeleteRight ? doomed : RowsWith(comparison, rows, step);
    if (taken.empty()) continue;
    const Side from = step == Direction::ToRight ? kLeft : kRight;
    const bool done = step == Direction::DeleteRight ? removeFromRight(taken)
                                                     : Copy(comparison, taken, from, *targets[from], run);
    if (!done || !operation.progress->GoOn()) return false;
  }
  if (choices.deletesEmptyFolders && comparison.sides[kRight]->IsFolder())
    DeleteEmptyDirs(comparison, *operation.progress);
  return operation.progress->GoOn();
}

}  // namespace tools
