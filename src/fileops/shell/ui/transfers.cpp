#include "fileops/shell/ui/transfers.h"

#include <algorithm>
#include <map>

#include "fileops/delete/delete_worker.h"
#include "fileops/job/overwrite.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/job/ui/panel_job.h"
#include "fileops/shell/shell_folders.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/message_box.h"
#include "foundation/work/event_sound.h"
#include "panels/model/shell_place.h"
#include "platform/desktop/trash.h"
#include "platform/files/entry.h"
#include "platform/paths.h"

namespace shell {
namespace {

// How many of the entries lie in that folder. The folders themselves are compared, not their paths, so links
// and mounts count, too.
std::size_t SortOutThoseIn(const std::string& target, std::vector<FileData>& entries, bool leaveOut) {
  std::map<std::string, bool, std::less<>> known;
  const auto isThere = [&](const FileData& entry) {
    const auto [folder, isNew] = known.emplace(FolderOf(entry.Name), false);
    if (isNew) folder->second = SameEntry(entry.Name, AddBackslash(target) + std::string(entry.LastPart()));
    return folder->second;
  };
  return leaveOut ? std::erase_if(entries, isThere) : std::ranges::count_if(entries, isThere);
}

std::function<void(bool)> ForgettingGone(const PanelEntries& taken) {
  return [entries = taken.entries](bool) {
    for (const FileData& entry : entries) ForgetTrashed(entry.Name);
  };
}

void DeleteForGood(QWidget* window, Side side, PanelEntries taken, const FolderLook& seen) {
  SeenFolders folders = Await(window, [&](Progress&) { return seen.get(); });
  auto* job = new PanelJob(window, side, std::move(taken));
  const auto ended = [job, forget = ForgettingGone(job->taken)](bool background) {
    forget(true);
    job->Ended(background, kDeleteComplete);
  };
  DeleteJob work{.entries = job->taken.entries,
                 .seen = std::move(folders),
                 .flags = overwrite::kDeleteReadOnly | overwrite::kDeleteHidden,
                 .rules = {.foldersWithoutAsking = true},
                 .ended = ended};
  job->Run(std::make_shared<tDeleteThread>(std::move(work), *job->host, job->progress),
           ProgressLayout::OneBar);
}

void TellImpossible(QWidget* window, OperationKind kind) {
  Warn(window, LoadLangString(kind == OperationKind::Copy   ? text::kErrorCopying
                              : kind == OperationKind::Move ? text::kErrorMoving
                                                            : text::kShortcutNotCreated));
}

}  // namespace

std::vector<FileData> EntriesAt(QWidget* window, const std::vector<std::string>& paths) {
  const auto look = [paths](Progress&) {
    std::vector<FileData> entries;
    for (const std::string& path : paths) entries.push_back(EntryAt(path));
    return entries;
  };
  return AwaitOrLeave(window, look).value_or(std::vector<FileData>());
}

void BringEntries(QWidget* window, const CopyCommand& command, std::vector<FileData> entries,
                  std::function<void(bool all)> ended) {
  const bool moves = command.kind == OperationKind::Move;
  const std::size_t there =
      Await(window, [&](Progress&) { return SortOutThoseIn(command.target, entries, moves); });
  if (entries.empty()) return;
  const bool freeNames = !moves && there == entries.size();
  StartTransfer(
      window, command, {.folder = {}, .entries = std::move(entries), .rows = {}},
      {.flags = GetOverwriteFlags() | (freeNames ? overwrite::kRenameCopy : 0), .ended = std::move(ended)});
}

bool AgreesToTransfer(QWidget* window, const CopyCommand& command, std::size_t count) {
  if (command.fromMouse && !CurrentSettings()->confirmMouse) return true;
  const int question = command.kind == OperationKind::Copy   ? text::kCopySeveralTo
                       : command.kind == OperationKind::Move ? text::kMoveSeveralTo
                                                             : text::kCreateShortcutsIn;
  return Agrees(window, kCopyHelp, FormatText(question, count) + "\r" + DisplayName(command.target));
}

void CopyWithShellFolder(QWidget* window, CopyCommand command) {
  PanelState& panel = Panel(command.side);
  const bool fromTrash = ShellNameOf(panel.location) == shell_folder::kTrash;
  if (const Location target{.path = command.target}; target.Kind() != PlaceKind::Folder)
    command.target = GetPanelShellDir(target);
  const tfileitem* cursor = panel.CursorItem();
  if (!cursor || (cursor->IsParent() && panel.SelectedCount() == 0))
    return (void)TakeEntriesOrTell(window, command.side);
  PanelEntries taken = TakeEntries(panel);
  if (taken.entries.empty() || command.target.empty() || command.samePanel ||
      (fromTrash && command.kind == OperationKind::Link))
    return TellImpossible(window, command.kind);

  GivenTransfer transfer{.flags = GetOverwriteFlags()};
  if (fromTrash) {
    for (const int row : taken.rows)
      transfer.targets.push_back(AddBackslash(command.target) + panel.List()[row].Name);
    transfer.ended = ForgettingGone(taken);
  }
  command.seen = LookAtFolders(taken, command.target);
  if (AgreesToTransfer(window, command, taken.entries.size()))
    StartTransfer(window, command, std::move(taken), std::move(transfer));
}

void RestoreFromTrash(QWidget* window, Side side) {
  auto chosen = TakeEntriesOrTell(window, side);
  if (!chosen) return;
  PanelEntries taken;
  GivenTransfer transfer;  // without flags: an existing file is always asked about
  std::map<std::string, std::string> origins;
  std::string refused;
  Await(window, [&](Progress&) {
    for (const FileData& entry : chosen->entries) {
      const std::string origin = OriginOfTrashed(entry.Name);
      if (origin.empty()) {
        refused = entry.LastPart();
        continue;
      }
      (void)ForceCreateDir(DelBackslash(FolderOf(origin)));  // the move tells when there is none
      taken.entries.push_back(entry);
      transfer.targets.push_back(origin);
      origins[entry.Name] = origin;
    }
  });
  if (!refused.empty()) Warn(window, FormatText(text::kNotRestorable, DisplayName(refused)));
  if (taken.entries.empty()) return;
  // An earlier entry may have put a link in the way of a later one, or another entry has its name by now.
  transfer.objection = [origins = std::move(origins)](const FileData& entry) {
    return OriginOfTrashed(entry.Name) == origins.at(entry.Name)
               ? ""
               : FormatText(text::kNotRestorable, DisplayName(entry.LastPart()));
  };
  transfer.ended = ForgettingGone(taken);
  const CopyCommand command{
      .kind = OperationKind::Move, .side = side, .target = std::string(FolderOf(transfer.targets[0]))};
  StartTransfer(window, command, std::move(taken), std::move(transfer));
}

void DeleteFromTrash(QWidget* window, Side side) {
  auto taken = TakeEntriesOrTell(window, side);
  if (!taken) return;
  const std::string question =
      taken->entries.size() == 1
          ? FormatText(text::kReallyDeleteForGood, DisplayName(Panel(side).List()[taken->rows[0]].Name))
          : FormatText(text::kReallyDeleteSeveralForGood, taken->entries.size());
  const FolderLook seen = LookAtFolders(*taken);
  if (Agrees(window, kDeleteHelp, question)) DeleteForGood(window, side, std::move(*taken), seen);
}

void EmptyTrash(QWidget* window, Side side) {
  PanelEntries all;
  Await(window, [&](Progress& progress) {
    for (const TrashEntry& each : ListTrash(progress.StopToken())) all.entries.push_back(EntryAt(each.path));
  });
  if (all.entries.empty()) return PanelHost().Beep(BeepKind::Default);
  const FolderLook seen = LookAtFolders(all);
  if (Agrees(window, kDeleteHelp, FormatText(text::kReallyEmptyTrash, all.entries.size())))
    DeleteForGood(window, side, std::move(all), seen);
}

}  // namespace shell
