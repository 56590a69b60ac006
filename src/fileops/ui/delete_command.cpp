#include "fileops/ui/delete_command.h"

#include <algorithm>
#include <memory>

#include "fileops/count_tree.h"
#include "fileops/delete/delete_plan.h"
#include "fileops/delete/delete_worker.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/job/ui/panel_job.h"
#include "fileops/shell/ui/transfers.h"
#include "foundation/settings.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/message_box.h"
#include "foundation/work/event_sound.h"
#include "panels/model/shell_place.h"

namespace {

bool AgreesToDelete(QWidget* window, const DeleteCommand& command, const PanelEntries& taken) {
  if (command.fromMouse && !CurrentSettings()->confirmMouse) return true;
  const auto restorable = AwaitOrLeave(
      window, [taken, shift = command.trashSwapped](Progress&) { return GoToTrash(taken, shift); });
  return restorable &&
         Agrees(window, kDeleteHelp, DeleteQuestion(taken.entries, *restorable), BoxButtons::YesNoCancel);
}

// Empty: the user has stopped it.
std::optional<DeleteRules> RulesFor(QWidget* window, const DeleteCommand& command, const PanelEntries& taken,
                                    const FolderLook& seen) {
  return Await(window, [&](Progress& progress) -> std::optional<DeleteRules> {
    seen.wait();
    const auto settings = CurrentSettings();
    DeleteRules rules{.recycle = UsesTrash(command.trashSwapped),
                      .foldersWithoutAsking = !settings->confirmDeleteDirs};
    if (!settings->countMarked) return rules;
    TreeSum sum;
    const CountOptions options{.filesOnly = true, .stop = progress.StopToken()};
    if (!CountEntries(taken.folder, taken.entries, options, sum)) return std::nullopt;
    rules.files = sum.files;
    return rules;
  });
}

void Start(QWidget* window, const DeleteCommand& command, PanelEntries taken, const FolderLook& seen) {
  if (ShowsSwappedFolder(window, taken, seen)) return;
  const std::optional<DeleteRules> rules = RulesFor(window, command, taken, seen);
  if (!rules) return;
  auto* job = new PanelJob(window, command.side, std::move(taken));
  job->host->help = kDeleteHelp;
  job->entriesLeave = true;
  if (!job->taken.folder.empty()) job->changed = {{.path = job->taken.folder}};
  const auto ended = [job](bool background) { job->Ended(background, kDeleteComplete); };
  const auto worker = std::make_shared<tDeleteThread>(DeleteJob{.entries = job->taken.entries,
                                                                .folder = job->taken.folder,
                                                                .seen = seen.get(),
                                                                .flags = DeleteFlags(),
                                                                .rules = *rules,
                                                                .ended = ended},
                                                      *job->host, job->progress);
  job->Run(worker, ProgressLayout::OneBar);
}

}  // namespace

void DeleteTypedFiles(QWidget* window, const DeleteCommand& command, std::vector<FileData> entries) {
  const PanelEntries asTyped{.folder = {}, .entries = entries, .rows = {}};
  PanelEntries taken = InCommonFolder(std::move(entries));
  const FolderLook seen = LookAtFolders(taken);
  const bool folders = std::ranges::any_of(taken.entries, &FileData::IsDir);
  // A panel in an archive shows other files than those beside it, which are deleted: their paths tell.
  const bool agrees = Panel(command.side).location.IsArchive()
                          ? AgreesToDelete(window, command, asTyped)
                          : !folders || AgreesToDelete(window, command, taken);
  if (agrees) Start(window, command, std::move(taken), seen);
}

void DeleteFilesCommand(QWidget* window, const DeleteCommand& command) {
  const std::string shellFolder = ShellNameOf(Panel(command.side).location);
  if (shellFolder == shell_folder::kTrash) return shell::DeleteFromTrash(window, command.side);
  auto taken = TakeEntriesOrTell(window, command.side);
  if (!taken) return;
  const FolderLook seen = LookAtFolders(*taken);
  if (AgreesToDelete(window, command, *taken)) Start(window, command, std::move(*taken), seen);
}
