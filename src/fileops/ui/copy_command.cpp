#include "fileops/ui/copy_command.h"

#include <algorithm>
#include <memory>

#include "fileops/copy/copy_plan.h"
#include "fileops/copy/copy_worker.h"
#include "fileops/job/overwrite.h"
#include "fileops/job/ui/command_steps.h"
#include "fileops/job/ui/panel_job.h"
#include "fileops/shell/ui/transfers.h"
#include "foundation/controls/input_rules.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/await.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/message_box.h"
#include "foundation/work/event_sound.h"
#include "panels/model/shell_place.h"

namespace {

// What the user was asked for.
struct CopyAnswer {
  int result = kOk;
  std::string target, filter = {};
  std::uint32_t flags = 0;
  bool access = false, askEachName = false;
};

CopyAnswer AskTarget(QWidget* window, const CopyCommand& command, const TargetProposal& proposal) {
  const bool link = command.kind == OperationKind::Link;
  TargetQuestion question{.caption = "Zarvane",
                          .prompt = proposal.prompt,
                          .target = proposal.target,
                          .typeLabel = link ? "" : LoadLangString(text::kOnlyFilesOfType),
                          .copyFlags = static_cast<int>(GetOverwriteFlags()),
                          .queue = !link,
                          .askPermissions = command.kind == OperationKind::Copy};
  CopyAnswer answer{.result = CopyTargetDialog(window, question), .target = question.target};
  answer.filter = question.fileType;
  answer.flags = static_cast<std::uint32_t>(std::max(*question.copyFlags, 0) & ~kNoOptionChosen);
  answer.access = question.permissions;
  return answer;
}

// In the same folder only names are asked for.
CopyAnswer AskNewName(QWidget* window, OperationKind kind, const TargetProposal& proposal, bool several) {
  ChecksQuestion question{.caption = "Zarvane", .info = proposal.prompt, .line = proposal.target};
  if (kind == OperationKind::Copy)
    question.checks[0].caption = LoadLangString(text::kCopyOwnerAndPermissions);
  if (several) question.checks[1].caption = LoadLangString(text::kRenameEachSeparately);
  question.tree = true;
  question.help = kCopyHelp;
  CopyAnswer answer{.result = EditChecksDialog(window, question), .target = question.line.value_or("")};
  answer.flags = GetOverwriteFlags();
  answer.access = question.checks[0].on;
  answer.askEachName = question.checks[1].on;
  return answer;
}

CopyAnswer Ask(QWidget* window, const CopyCommand& command, const PanelEntries& taken) {
  const TargetProposal proposal =
      ProposeTarget(command.kind, taken.entries, command.samePanel ? "" : command.target);
  if (command.fromMouse && !CurrentSettings()->confirmMouse)
    return {.target = proposal.target, .flags = GetOverwriteFlags()};
  if (!command.samePanel) return AskTarget(window, command, proposal);
  return AskNewName(window, command.kind, proposal, taken.entries.size() > 1 || taken.entries[0].IsDir());
}

struct CopyPlan {
  SeenFolders seen = {};
  bool entriesLeft = false;
  CopyDestination destination = {};
  CopySum sum = {};
};

CopyPlan MakePlan(QWidget* window, const CopyCommand& command, const PanelEntries& taken,
                  const FolderLook& seen, const CopyAnswer& answer) {
  return Await(window, [&](Progress& progress) {
    CopyPlan plan{.seen = seen.get()};
    for (std::size_t i = 0; i < taken.entries.size() && !plan.entriesLeft; ++i)
      plan.entriesLeft = !plan.seen.Swapped(FolderOf(taken.PathOf(i))) && PathExists(taken.PathOf(i));
    if (!plan.entriesLeft) return plan;
    plan.destination = FindDestination(answer.target, taken);
    plan.seen.NoteIfNew(plan.destination.folder);  // counting may take minutes
    if (plan.destination.refusal.empty())
      plan.sum =
          SumBeforeCopy(command.kind, taken, plan.destination.folder, answer.filter, progress.StopToken());
    return plan;
  });
}

void ShowFolderSizes(PanelState& panel, const PanelEntries& taken, const CopySum& sum) {
  if (panel.listNumber != taken.list || taken.rows.empty()) return;
  for (std::size_t i = 0; i < sum.folderSizes.size(); ++i)
    if (sum.folderSizes[i] > 0) panel.SetItemSize(taken.rows[i], sum.folderSizes[i]);
}

// The places that the command changes. An empty list: it may be any.
std::vector<Location> ChangedBy(const CopyCommand& command, const PanelEntries& taken,
                                const std::string& targetFolder) {
  if (taken.folder.empty()) return {};
  std::vector<Location> changed = {{.path = targetFolder.empty() ? taken.folder : targetFolder}};
  if (command.kind == OperationKind::Move) changed.push_back({.path = taken.folder});
  return changed;
}

// The cursor goes along with a single entry that got another name.
void FollowNewName(PanelJob& job, const tCopyMoveThread& worker) {
  const std::string& target = worker.LastTarget();
  if (!Stops(worker.Result()) && job.taken.entries.size() == 1 &&
      FolderOf(target) == FolderOf(job.taken.PathOf(0)))
    Panel(job.side).cursorNameAfterReread = target;
}

void Start(QWidget* window, const CopyCommand& command, PanelEntries taken, const CopyAnswer& answer,
           const CopyPlan& plan, std::optional<GivenTransfer> given = {}) {
  auto* job = new PanelJob(window, command.side, std::move(taken));
  job->inBackground = CurrentSettings()->alwaysCopyInBackground;
  job->entriesLeave = command.kind == OperationKind::Move;
  if (!given) job->changed = ChangedBy(command, job->taken, plan.destination.folder);
  const auto notes = std::make_shared<const EntryStates*>();
  const auto ended = [=](bool background) {
    const auto isDone = [](EntryStates::State state) { return state == EntryStates::Done; };
    if (given && given->ended) given->ended(std::ranges::all_of((*notes)->States(), isDone));
    job->Ended(background, kCopyComplete);
  };
  const bool check = !plan.sum.fits && MainSettings().GetInt("Configuration", "SizeCheck", 1) != 0;
  const auto worker = std::make_shared<tCopyMoveThread>(
      CopyJob{.kind = command.kind,
              .entries = job->taken.entries,
              .sourceFolder = job->taken.folder,
              .seen = plan.seen,
              .targetFolder = plan.destination.folder,
              .targets = given ? given->targets : std::vector<std::string>(),
              .mask = plan.destination.mask,
              .filter = answer.filter,
              .flags = answer.flags,
              .copyAccess = answer.access,
              .askEachName = answer.askEachName,
              .checkFreeSpace = check,
              .totalBytes = plan.sum.bytes,
              .objection = given ? given->objection : nullptr,
              .ended = ended},
      *job->host, job->progress);
  *notes = &worker->Notes();
  job->Run(worker, plan.sum.severalFiles ? ProgressLayout::TwoBars : ProgressLayout::OneBar,
           [job, worker = worker.get()] { FollowNewName(*job, *worker); });
}

void PlanAndStart(QWidget* window, const CopyCommand& command, PanelEntries taken, const FolderLook& seen,
                  const CopyAnswer& answer) {
  const CopyPlan plan = MakePlan(window, command, taken, seen, answer);
  if (!plan.entriesLeft) {
    Warn(window, LoadLangString(text::kFolderHasChanged));
    return RereadPanelsAt(taken.folder);
  }
  if (!plan.destination.refusal.empty()) return Warn(window, plan.destination.refusal);
  ShowFolderSizes(Panel(command.side), taken, plan.sum);
  Start(window, command, std::move(taken), answer, plan);
}

bool TouchesShellFolder(const CopyCommand& command) {
  const PanelState& panel = Panel(command.side);
  const bool fromShell =
      panel.listKind == PanelListKind::Location && panel.location.Kind() == PlaceKind::Shell;
  if (command.samePanel) return fromShell && GetPanelShellDir(panel.location).empty();
  return fromShell || KindOfPath(command.target) == PlaceKind::Shell;
}

QueueButton queueCopies;

}  // namespace

void SetQueueButton(QueueButton queue) {
  queueCopies = std::move(queue);
}

void CopyMoveCommand(QWidget* window, const CopyCommand& command) {
  if (TouchesShellFolder(command)) return shell::CopyWithShellFolder(window, command);
  auto taken = TakeEntriesOrTell(window, command.side);
  if (!taken) return;

  const FolderLook seen = LookAtFolders(*taken, command.samePanel ? "" : command.target);
  const CopyAnswer answer = Ask(window, command, *taken);
  if (answer.result == kQueue) {
    queueCopies(command.kind, *taken, seen, ExpandTargetPath(answer.target, *taken), answer.flags);
    return Panel(command.side).SetAll(false);
  }
  if (answer.result == kOk) PlanAndStart(window, command, std::move(*taken), seen, answer);
}

void StartCopyMove(QWidget* window, const CopyCommand& command, PanelEntries taken, const FolderLook& seen) {
  PlanAndStart(window, command, std::move(taken), seen,
               {.target = command.target, .flags = GetOverwriteFlags()});
}

void StartTransfer(QWidget* window, const CopyCommand& command, PanelEntries taken, GivenTransfer transfer) {
  CopyPlan plan{.destination = {.folder = command.target}};
  plan.sum = Await(window, [&](Progress& progress) {
    if (command.seen.valid()) plan.seen = command.seen.get();
    plan.seen.NoteAround(taken.folder, taken.entries);
    plan.seen.NoteIfNew(command.target);
    return SumBeforeCopy(command.kind, taken, command.target, {}, progress.StopToken());
  });
  const CopyAnswer answer{.target = command.target, .flags = transfer.flags};
  Start(window, command, std::move(taken), answer, plan, std::move(transfer));
}
