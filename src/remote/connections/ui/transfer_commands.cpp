#include "remote/connections/ui/transfer_commands.h"

#include "archives/unpack/unpack.h"
#include "fileops/copy/file_questions.h"
#include "fileops/job/overwrite.h"
#include "fileops/job/ui/command_steps.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/gui_host.h"
#include "foundation/work/worker_thread.h"
#include "panels/load.h"
#include "panels/local_folder_of.h"
#include "platform/paths.h"
#include "remote/cable/client.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/left_out.h"
#include "remote/connections/ui/opening.h"
#include "remote/connections/ui/server_job.h"
#include "remote/connections/ui/transfer_places.h"
#include "remote/connections/url_download.h"
#include "remote/queue/ui/queue_commands.h"
#include "remote/queue/ui/queue_window.h"

namespace remote {
namespace {

void RememberBackground(bool on) {
  ChangeSettingsUnsaved([&](Settings& settings) { settings.ftpInBackground = on; });
}

void ToQueue(Side side, std::vector<QueueEntry> entries) {
  StartQueue(DefaultsForQueue(DefaultLocalFolder()), std::move(entries));
  Panel(side).SetAll(false);
}

// Tells a failure, and asks whether the other entries are still wanted.
CopyResult AfterTransfer(const ServerWork& work, RemoteFolder& folder, std::size_t entry, CopyResult end,
                         int failure) {
  if (end != kFailed) return end;
  const std::string& name = work.taken.entries[entry].Name;
  if (entry + 1 < work.taken.entries.size() && work.transport.Connected())
    return folder.AskToGoOn(name) ? kFailed : kStopped;
  WarnAbout(work.operation.host, failure, DisplayName(name));
  return kStopped;
}

// Once no connection comes about any more, the rest is only named, by `leaveOut`, for the one message at the
// end. A folder that was begun has named what it lacks.
void TransferAll(const ServerWork& work, const ServerFolder& server, int failure,
                 const std::function<CopyResult(RemoteFolder&, std::size_t entry)>& transfer,
                 const std::function<void(std::size_t entry)>& leaveOut) {
  EventsOfTrees events(*work.operation.progress, work.operation.host);
  events.offersToReconnect = true;
  const TransportUse use(work.transport, events.Job());
  const std::vector<FileData>& entries = work.taken.entries;
  RemoteFolder folder(work.transport, server.path,
                      {.options = server.options, .single = entries.size() == 1});
  bool lost = false;
  work.ForEach([&](std::size_t i) {
    const CopyResult end = lost ? kStopped : transfer(folder, i);
    lost = (end == kFailed || end == kStopped) && !work.transport.Connected() && !work.transport.Cancelled();
    if (!lost) return AfterTransfer(work, folder, i, end, failure);
    if (end == kStopped || !entries[i].IsDir()) leaveOut(i);
    return kFailed;
  });
  if (!work.transport.Cancelled())
    events.TellLeftOut(work.operation.host, lost ? LoadLangString(failure) : "");
}

void DownloadAll(const ServerWork& work, const ServerFolder& server, const CopyDestination& target) {
  const std::vector<FileData>& entries = work.taken.entries;
  const auto download = [&](RemoteFolder& folder, std::size_t i) {
    std::optional<std::string> local = LocalPathFor(target, entries[i].Name);
    if (local && !CheckTargetFolder(work.operation.host, work.operation.targetFolders, *local))
      return kStopped;
    return local ? folder.Download(entries[i], *local) : kFailed;
  };
  TransferAll(work, server, text::kDownloadError, download, [&](std::size_t i) {
    TreeCursor(work.transport).ReportLeftOut(AddSlash(server.path) + entries[i].Name);
  });
}

struct UploadChoice {
  ServerFolder server;
  std::string mask;
  bool background;
};

std::optional<UploadChoice> AskUpload(const Connection& connection, Side target, std::string mask,
                                      bool offerBackground) {
  ServerFolder server = ServerFolderOf(connection, FolderOnServer(Panel(target).location));
  ChecksQuestion question{.caption = LoadLangString(text::kUpload),
                          .info = LoadLangString(text::kUploadAs),
                          .line = std::move(mask)};
  question.checks[0] = {LoadLangString(text::kNamesToLowerCase), DefaultChoice(kLowerCaseKey)};
  if (offerBackground)
    question.checks[1] = {LoadLangString(text::kUploadInBackground), CurrentSettings()->ftpInBackground};
  if (EditChecksDialog(MainWindow(), question) != kOk) return std::nullopt;
  SetDefaultChoice(kLowerCaseKey, server.options.lowerCase = question.checks[0].on);
  if (offerBackground) RememberBackground(question.checks[1].on);
  return UploadChoice{std::move(server), *question.line, question.checks[1].on};
}

// `localOf` gives nothing for an entry that is left out.
void UploadAll(const ServerWork& work, const UploadChoice& choice,
               const std::function<std::optional<std::string>(std::size_t)>& localOf) {
  const auto upload = [&](RemoteFolder& folder, std::size_t i) {
    const std::optional<std::string> local = localOf(i);
    std::string name = RemoteNameFor(choice.mask, work.taken.entries[i].LastPart());
    return local ? folder.Upload(*local, name) : kSkipped;
  };
  TransferAll(work, choice.server, text::kUploadAborted, upload, [&](std::size_t i) {
    if (const std::optional<std::string> local = localOf(i)) ReportUnsent(work.transport, *local);
  });
}

// Only entries that were unpacked completely go up.
void UnpackAndUpload(const ServerWork& work, archives::UnpackRequest request, const UploadChoice& choice) {
  const WorkFolder folder = WorkFolder::Create();
  if (folder.Path().empty()) return Warn(work.operation.host, text::kNoTemporaryFile);
  request.target = folder.Path();
  work.operation.flags = GetOverwriteFlags();
  EntryStates unpacked(request.entries.size());
  if (archives::UnpackFiles(request, work.operation, &unpacked).outcome == archives::UnpackResult::Cancelled)
    return;
  work.operation.progress->Total(0);
  work.operation.progress->Action(LoadLangString(text::kUpload));
  const std::vector<EntryStates::State> states = unpacked.States();
  UploadAll(work, choice, [&](std::size_t i) {
    return states[i] == EntryStates::Done ? LocalTargetOf(folder.Path(), request.entries[i].Name)
                                          : std::nullopt;
  });
}

std::string TypedLocalPath(const std::string& typed, const std::string& folder) {
  return FullPath(WithTypedName(folder, typed));
}

class tHttpThread : public TMiniThread {
 public:
  explicit tHttpThread(UrlDownload download) : download_(std::move(download)) { host_.help = kCopyHelp; }
  const std::shared_ptr<Progress> progress = std::make_shared<Progress>();

 protected:
  void Execute() override {
    const RunningOperation running(progress);
    MarkOperationStart();
    progress->Action(LoadLangString(text::kDownload));
    JobEvents events(*progress, host_);
    const UrlResult got = DownloadUrl(download_, events.Job());
    if (got.result == TransferResult::Failed) {
      host_.Beep(BeepKind::Warning);
      Warn(host_, got.error, "Http");
    }
    const bool background = progress->Finish();
    if (got.result == TransferResult::Done && !PlayEventSound(kTransferComplete) && background)
      host_.Beep(BeepKind::Default);
    host_.Tell({.id = background ? UM_BACKGROUNDDONE : UM_REREADPANELS, .a = kRereadLeft | kRereadRight});
  }

 private:
  const UrlDownload download_;
  GuiHost host_{MainWindow(), progress};
};

}  // namespace

void FtpDownloadCommand(const FileOrder& order) {
  const ConnectionPtr connection = FreeConnectionOf(order.side);
  auto taken = connection ? TakeEntriesOrTell(MainWindow(), order.side) : std::nullopt;
  if (!taken) return;
  ServerFolder server = ServerFolderOf(*connection, FolderOnServer(Panel(order.side).location));
  const std::string folder = ProposedFolder(order);

  static bool later = false;
  enum { kLater, kDates, kBackground };
  ChecksQuestion question{.caption = LoadLangString(text::kDownload),
                          .info = LoadLangString(text::kDownloadTo),
                          .line = folder + ProposedName(*taken),
                          .tree = true};
  const bool overCable = cable::IsCable(connection->Abilities());  // it always brings dates, and never waits
  if (!overCable) {
    question.checks[kLater] = {LoadLangString(text::kDownloadLater), later};
    question.checks[kDates] = {LoadLangString(text::kPreserveDates), server.options.preserveDates};
    question.checks[kBackground] = {LoadLangString(text::kDownloadInBackground),
                                    CurrentSettings()->ftpInBackground};
  }
  const FolderLook seen = LookAtFolders({}, folder);
  const bool confirmed = EditChecksDialog(MainWindow(), question) == kOk;
  later = confirmed && question.checks[kLater].on;
  if (later) return AddToDownloadList(server, *taken, question.line);
  if (!confirmed || question.line->empty()) return;
  if (!overCable) {
    SetDefaultChoice(kPreserveDatesKey, server.options.preserveDates = question.checks[kDates].on);
    RememberBackground(question.checks[kBackground].on);
  }

  const std::optional<CopyDestination> target =
      AwaitLocalTarget(PanelHost(), *question.line, folder, taken->entries.size(), seen);
  if (!target) return;
  if (question.checks[kBackground].on)
    return ToQueue(order.side, ServerEntries(QueueEntry::Download, server, *taken, target));
  StartServerJob({connection, order.side, std::move(*taken), text::kDownload, {{.path = target->folder}}},
                 [=](const ServerWork& work) { DownloadAll(work, server, *target); });
}

void FtpResumeDownloadCommand() {
  const Side side = ActivePanel();
  const ConnectionPtr connection = FreeConnectionOf(side);
  auto taken = connection ? TakeEntriesOrTell(MainWindow(), side) : std::nullopt;
  if (!taken) return;
  if (taken->entries.size() > 1 || taken->entries[0].IsDir())
    return Warn(PanelHost(), text::kResumeOnlyOneFile, kFtpCaption);
  const ServerFolder server = ServerFolderOf(*connection, FolderOnServer(Panel(side).location));
  const std::string folder = LocalFolderOf(Panel(Other(side)));
  TextQuestion question{.caption = kFtpCaption,
                        .prompt = LoadLangString(text::kLocalFileName),
                        .text = folder + taken->entries[0].Name};
  if (PanelHost().AskText(question) != kOk) return;
  const std::string local = TypedLocalPath(question.text, folder);
  const auto resume = [server, local](const ServerWork& work) {
    RemoteFolder remote(work.transport, server.path, {.options = server.options});
    work.ForEach([&](std::size_t i) {
      return AfterTransfer(work, remote, i, remote.Resume(work.taken.entries[i], local),
                           text::kDownloadError);
    });
  };
  StartServerJob(
      {connection, side, std::move(*taken), text::kDownload, {{.path = std::string(FolderOf(local))}}},
      resume);
}

void FtpUploadCommand(const FileOrder& order) {
  if (auto taken = TakeEntriesOrTell(MainWindow(), order.side))
    FtpUploadSelection(std::move(*taken), Other(order.side));
}

void FtpUploadSelection(PanelEntries taken, Side target) {
  const ConnectionPtr connection = FreeConnectionOf(target);
  if (!connection || ShowsSwappedFolder(MainWindow(), taken, LookAtFolders(taken))) return;
  const auto choice =
      AskUpload(*connection, target, ProposedName(taken), connection->Abilities().CanConnectTwice());
  if (!choice) return;
  if (choice->background) return ToQueue(Other(target), UploadEntries(choice->server, taken, choice->mask));
  StartServerJob({connection, Other(target), std::move(taken), text::kUpload, {Panel(target).location}},
                 [choice](const ServerWork& work) {
                   UploadAll(work, *choice, [&](std::size_t i) { return work.taken.PathOf(i); });
                 });
}

void UploadFromArchive(const FileOrder& order) {
  const Side target = Other(order.side);
  const ConnectionPtr connection = FreeConnectionOf(target);
  auto taken = connection ? TakeEntriesOrTell(MainWindow(), order.side) : std::nullopt;
  if (!taken) return;
  const Location& archive = Panel(order.side).location;
  const archives::UnpackRequest request{
      .archive = std::string(archive.ArchiveFile()),
      .type = archive.archiveType,
      .entries = taken->entries,
      .shownFolder = std::string(archive.ArchiveFolder()),
      .linksAsFiles = true};  // a link would send the local file that it names
  const auto choice = AskUpload(*connection, target, "*.*", false);
  if (!choice) return;
  StartServerJob({connection, order.side, std::move(*taken), text::kUpload, {Panel(target).location}},
                 [=](const ServerWork& work) { UnpackAndUpload(work, request, *choice); });
}

void DownloadUrlCommand(const std::string& url, int firewall) {
  const std::optional<std::string> name = LocalNameOfUrl(url);
  if (!name) return Warn(PanelHost(), text::kLocalNameInvalid, "Http");
  const std::string folder = DefaultLocalFolder();
  TextQuestion question{.caption = "http",
                        .prompt = LoadLangString(text::kLocalFileName),
                        .text = folder + *name,
                        .browse = true};
  const FolderLook seen = LookAtFolders({}, folder);
  if (PanelHost().AskText(question) != kOk) return;
  const std::optional<CopyDestination> target = AwaitLocalTarget(PanelHost(), question.text, folder, 1, seen);
  if (!target) return;
  const std::optional<std::string> local = LocalPathFor(*target, *name);
  if (!local) return Warn(PanelHost(), text::kLocalNameInvalid, "Http");
  const auto worker = std::make_shared<tHttpThread>(UrlDownload{url, *local, firewall});
  worker->progress->ObeyLimit();
  worker->Resume();
  OpenProgress(worker->progress, MainWindow(), {.background = true});
}

void GetTypedFile(Side side, const std::string& remoteName, const std::string& localName) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  if (!connection) return;
  const std::string folder = LocalFolderOf(Panel(Other(side)));
  const auto target = AwaitLocalTarget(PanelHost(), localName, folder, 1);
  if (!target) return;
  const auto get = [target, server = ServerFolderOf(*connection, FolderOnServer(Panel(side).location))](
                       const ServerWork& work) {
    RemoteFolder remote(work.transport, server.path,
                        {.options = {.mode = server.options.mode}, .single = true});
    const FileData& entry = work.taken.entries[0];
    std::optional<std::string> local =
        LocalPathFor(*target, PathFromServer(PathToServer(StrAfterLast(entry.Name, '/'))));
    AfterTransfer(work, remote, 0, local ? remote.Download(entry, *local) : kFailed, text::kDownloadError);
  };
  StartServerJob(
      {connection, side, {.entries = {{.Name = remoteName}}}, text::kDownload, {{.path = target->folder}}},
      get);
}

void PutTypedFile(Side side, const std::string& localName, const std::string& remoteName) {
  const ConnectionPtr connection = FreeConnectionOf(side);
  if (!connection) return;
  const std::string local = TypedLocalPath(localName, LocalFolderOf(Panel(Other(side))));
  const auto put = [=, server = ServerFolderOf(*connection, FolderOnServer(Panel(side).location))](
                       const ServerWork& work) {
    RemoteFolder remote(work.transport, server.path, {.options = server.options, .resumesUploads = false});
    std::string name = RemoteNameFor(remoteName, NameOf(local));
    AfterTransfer(work, remote, 0, remote.Upload(local, name), text::kUploadAborted);
  };
  StartServerJob({connection, side, {.entries = {{.Name = local}}}, text::kUpload, {Panel(side).location}},
                 put);
}

}  // namespace remote
