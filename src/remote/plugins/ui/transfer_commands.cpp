#include "remote/plugins/ui/transfer_commands.h"

#include "fileops/count_tree.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/connections/ui/transfer_places.h"
#include "remote/plugins/plugin_path.h"
#include "remote/plugins/plugin_transfer.h"
#include "remote/plugins/ui/plugin_job.h"

namespace fsplugin {
namespace {

std::string FolderShownIn(Side side) {
  return ResolvePath(Panel(side).location.path, {});
}

std::string TargetFolderOf(const FileOrder& order) {
  return order.place ? ResolvePath(order.place->path, {})
                     : FolderShownIn(order.samePanel ? order.side : Other(order.side));
}

// The prompts speak of copying only.
std::string Prompt(const FileOrder& order, int prompt) {
  const std::string warning =
      order.operation == OperationKind::Move ? LoadLangString(text::kMoveDeletesOriginals) : "";
  return warning + LoadLangString(prompt);
}

// Nothing: the user gave up, or has been told why not.
std::optional<RemoteTarget> AskRemoteTarget(const std::string& folder, const PanelEntries& taken,
                                            std::string caption, std::string prompt) {
  TextQuestion question{
      .caption = std::move(caption), .prompt = std::move(prompt), .text = remote::ProposedName(taken)};
  if (PanelHost().AskText(question) != kOk) return std::nullopt;
  const std::optional<RemoteTarget> target = RemoteTarget::Read(folder, question.text);
  if (target && (taken.entries.size() == 1 || !target->IsOneName())) return target;
  Warn(PanelHost(), target ? LoadLangString(text::kSeveralToOneFile)
                           : FormatText(text::kInvalidTargetPath, DisplayName(question.text)));
  return std::nullopt;
}

PluginJob JobFor(const FileOrder& order, std::string folder, int status, PanelEntries taken, int action,
                 const std::string& target) {
  const bool several = taken.entries.size() > 1 || taken.entries[0].IsDir();
  const bool sourceChanges = order.operation == OperationKind::Move || order.samePanel || order.fromMouse ||
                             order.call == FileCall::PluginRename;
  std::vector<Location> changed = {{.path = target}};
  if (sourceChanges) changed.push_back(Panel(order.side).location);
  return {.folder = std::move(folder),
          .status = status,
          .side = order.side,
          .taken = std::move(taken),
          .action = LoadLangString(action),
          .changed = std::move(changed),
          .kind = order.operation,
          .layout = several && CurrentSettings()->countMarked ? ProgressLayout::TwoBars
                                                              : ProgressLayout::OneBarMinimizable};
}

void ShowTotal(Operation& operation, std::int64_t bytes) {
  operation.progress->Text({});
  operation.progress->Total(operation.speed.total = bytes);
}

void CountRemote(const PluginWork& work) {
  if (CurrentSettings()->countMarked)
    ShowTotal(
        work.operation,
        SumFsPluginSelection(work.plugin, work.taken.folder, work.taken.entries).value_or(FolderSum()).size);
}

void CountLocal(const PluginWork& work) {
  TreeSum sum;
  if (CurrentSettings()->countMarked && CountEntries(work.taken.folder, work.taken.entries,
                                                     {.stop = work.operation.progress->StopToken()}, sum))
    ShowTotal(work.operation, sum.size);
}

void DownloadAll(const CopyDestination& target, const PluginWork& work) {
  CountRemote(work);
  PluginDownload download(work.plugin, work.operation);
  work.ForEach([&](std::size_t i) {
    const FileData& entry = work.taken.entries[i];
    const std::string name = TargetName(target.mask, LocalName(entry.Name));
    return work.TellIfFailed(download.Download(work.taken.PathOf(i), entry, target.folder, name),
                             AddBackslash(target.folder) + name);
  });
}

void UploadAll(const RemoteTarget& target, const PluginWork& work) {
  CountLocal(work);
  PluginUpload upload(work.plugin, work.operation);
  work.ForEach([&](std::size_t i) {
    const FileData& entry = work.taken.entries[i];
    return work.TellIfFailed(
        upload.Upload(work.taken.PathOf(i), target.PathFor(entry.LastPart()), RootOf(target.folder)),
        entry.Name, text::kErrorUploading);
  });
}

void CopyAll(const RemoteTarget& target, const PluginWork& work) {
  PluginUse receiver(target.folder, *work.operation.progress, &work.operation.host);
  if (!receiver) return;
  receiver.caller.error = work.plugin.caller.error;  // either may be the one that fails
  std::optional<StatusFrame> status;
  if (!receiver.SameAs(work.plugin)) status.emplace(receiver, target.folder, FS_OP_PUT_SEVERAL);
  CountRemote(work);
  PluginCopy copy(work.plugin, receiver, work.operation);
  work.ForEach([&](std::size_t i) {
    const FileData& entry = work.taken.entries[i];
    const std::string path = target.PathFor(entry.Name);
    return work.TellIfFailed(copy.Copy(work.taken.PathOf(i), entry, path, RootOf(path)), path);
  });
  if (const std::string stays = copy.DeleteMoved(); !stays.empty())
    work.TellIfFailed(kFailed, stays, text::kFileNotDeleted);
}

// The FS_OP_ of the source; 0: they cannot do it.
int StatusOfCopy(const std::string& from, const std::string& to) {
  return AwaitPlugin(from,
                     [to](PluginUse& source) -> int {
                       const PluginUse target(to, source.caller.progress, source.caller.host);
                       if (!target || !PluginCopy::IsPossible(source, target)) return 0;
                       return source.SameAs(target) ? FS_OP_RENAME_SEVERAL : FS_OP_GET_SEVERAL;
                     })
      .value_or(0);
}

}  // namespace

void DownloadFromFsPlugin(const FileOrder& order) {
  const std::string source = FolderShownIn(order.side), folder = remote::ProposedFolder(order);
  auto taken = TakeEntriesOrTell(MainWindow(), order.side);
  if (!taken || !Offers(source, &EntryPoints::FsGetFile)) return;
  TextQuestion question{.caption = LoadLangString(text::kDownload),
                        .prompt = Prompt(order, text::kDownloadTo),
                        .text = folder + LocalName(remote::ProposedName(*taken)),
                        .tree = true};
  const FolderLook seen = LookAtFolders({}, folder);
  if (PanelHost().AskText(question) != kOk || question.text.empty()) return;
  if (const auto target =
          remote::AwaitLocalTarget(PanelHost(), question.text, folder, taken->entries.size(), seen))
    StartPluginJob(
        JobFor(order, source, FS_OP_GET_SEVERAL, std::move(*taken), text::kDownload, target->folder),
        std::bind_front(DownloadAll, *target));
}

void UploadToFsPlugin(const FileOrder& order) {
  const std::string folder = TargetFolderOf(order);
  auto taken = TakeEntriesOrTell(MainWindow(), order.side);
  if (!taken || !Offers(folder, &EntryPoints::FsPutFile)) return;
  if (const auto target =
          AskRemoteTarget(folder, *taken, LoadLangString(text::kUpload), Prompt(order, text::kUploadAs)))
    StartPluginJob(
        JobFor(order, target->folder, FS_OP_PUT_SEVERAL, std::move(*taken), text::kUpload, target->folder),
        std::bind_front(UploadAll, *target));
}

void RenMovInFsPlugin(const FileOrder& order) {
  const std::string source = FolderShownIn(order.side), folder = TargetFolderOf(order);
  auto taken = TakeEntriesOrTell(MainWindow(), order.side);
  if (!taken) return;
  const int status = StatusOfCopy(source, folder);
  if (status == 0) return PanelHost().Beep(BeepKind::Default);
  if (const auto target = AskRemoteTarget(folder, *taken, DisplayName(AddBackslash(folder)),
                                          Prompt(order, text::kCopyToFolderOrName)))
    StartPluginJob(JobFor(order, source, status, std::move(*taken), text::kRemoteCopy, target->folder),
                   std::bind_front(CopyAll, *target));
}

}  // namespace fsplugin
