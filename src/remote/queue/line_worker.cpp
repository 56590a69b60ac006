#include "remote/queue/line_worker.h"

#include <algorithm>
#include <span>
#include <utility>

#include "fileops/copy/copy_engine.h"
#include "fileops/copy/copy_plan.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text/url_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "remote/connections/addresses.h"
#include "remote/connections/boxes.h"
#include "remote/connections/slots.h"
#include "remote/connections/status_lines.h"
#include "remote/connections/url_download.h"
#include "remote/http/http_get.h"

namespace remote {
namespace {

bool IsUrl(std::string_view text) {
  const std::size_t scheme = text.find("://");
  return scheme != text.npos && text.find('/') > scheme;
}

// What a URL names: the name is meant as written when the folder holds it, else with its escapes decoded.
FileData FindOnServer(RemoteFolder& folder, const std::string& written, FileData entry) {
  entry.Name = DecodeUrlPath(written);
  if (entry.IsDir() && entry.Name == written) return entry;
  for (const std::string& name : {written, entry.Name}) {
    const std::optional<FileData> listed = folder.LookAgain(name);
    if (!listed || listed->Name.empty()) continue;
    if (!entry.IsDir() && !listed->IsDir()) return *listed;  // its size and date tell a part of it
    entry.Name = name;
    break;
  }
  return entry;
}

}  // namespace

// After the first login nobody may be there any more. A list that waits for an answer would not end.
Choice LineWorker::Events::Request(RequestKind kind, TransferFlags& flags, std::string& text) {
  if (!unattended) return JobEvents::Request(kind, flags, text);
  const std::string line = "Left out: " + DisplayName(text);
  // Of a line that names a single file, all is told.
  inFolder ? EventsOfTrees::Status(line, StatusKind::Error) : JobEvents::Status(line, StatusKind::Error);
  leftOut = std::max(leftOut, kind == RequestKind::CannotCreate ? LeftOut::Other : LeftOut::Existing);
  return Choice::Skip;
}

void LineWorker::Events::BinaryInTextMode() {
  unattended ? void(leftOut = LeftOut::Other) : JobEvents::BinaryInTextMode();
}

// The main window's log hears only of what was done and what went wrong.
void LineWorker::Events::Log(const std::string& line, StatusKind kind) {
  if (kind == StatusKind::Copied || kind == StatusKind::Error) PostStatusLine("BG:" + line, kind);
}

LineWorker::LineWorker(QueueDefaults defaults, OperationHost& host, std::shared_ptr<Progress> progress)
    : defaults_(std::move(defaults)),
      host_(host),
      progress_(std::move(progress)),
      events_(*progress_, host),
      folderUrl_(defaults_.firstServer) {
  events_.unattended = defaults_.unattended;
}

CopyResult LineWorker::Work(const QueueEntry& entry, bool alone) {
  if (entry.IsDirective()) {
    Follow(entry);
    return kSkipped;  // it stays unmarked: a later run needs it again
  }
  CopyResult end = kFailed;
  foundTarget_ = false;
  events_.leftOut = Events::LeftOut::Nothing;
  events_.inFolder = false;
  events_.patience = {};
  try {
    end = CarryOut(entry, alone);
    foundTarget_ = events_.leftOut == Events::LeftOut::Existing && end != kFailed;
    const bool all = events_.leftOut == Events::LeftOut::Nothing;
    if (!all && end != kStopped) end = kFailed;
    // Nobody has declined anything: an earlier run has brought it.
    if (all && end == kSkipped && defaults_.unattended && entry.kind == QueueEntry::Download) end = kDone;
  } catch (const std::exception& exception) {  // the other lines can do without this one
    end = Fail(exception.what());
  }
  headers_.clear();
  return end;
}

CopyResult LineWorker::CarryOut(const QueueEntry& entry, bool alone) {
  const auto remove = [&](RemoteFolder& folder, const std::string&) {
    std::span<const FileData> later;
    if (entry.together) later = *entry.together;
    const auto same = [&](const FileData& each) { return each.Name == entry.listed.Name; };
    const auto at = std::ranges::find_if(later, same);
    return folder.Delete(entry.listed,
                         at == later.end() ? later.first(0) : later.subspan(at - later.begin() + 1));
  };
  return entry.kind == QueueEntry::Download ? Download(entry, alone)
         : entry.kind == QueueEntry::Upload ? Upload(entry)
         : entry.kind == QueueEntry::Delete ? OnServer(entry, entry.source, remove)
                                            : Bring(entry);
}

void LineWorker::EndRound() {
  Disconnect();
  if (operation_) operation_->Finish();
  operation_.reset();
  flags_ = {};
  copyFlags_ = 0;
}

void LineWorker::Follow(const QueueEntry& directive) {
  const std::optional<int> number = ParseInteger(TrimRightSpaces(directive.source));
  if (directive.kind == QueueEntry::Header) headers_ += directive.source + "\r\n";
  if (directive.kind == QueueEntry::Firewall && number) defaults_.firewall = *number;
  if (directive.kind != QueueEntry::CopyFlags || !number) return;
  if (operation_) operation_->Finish();
  operation_.reset();
  copyFlags_ = *number;
}

std::optional<std::string> LineWorker::LocalTarget(const QueueEntry& entry, std::string_view name) const {
  if (entry.target.empty()) return LocalPathFor(defaults_.local, name);
  const bool intoFolder = NameOf(entry.target).empty();
  const std::string path = IsAbsolutePath(entry.target)
                               ? entry.target
                               : AddBackslash(defaults_.local.folder) +
                                     TargetName(intoFolder ? "*.*" : defaults_.local.mask, entry.target);
  // A panel names the target of each of its entries, and a list that of a folder.
  const bool namesEntry = entry.server || entry.seen || entry.source.ends_with('/') ||
                          (entry.kind != QueueEntry::Download && IsDirectory(LocalSource(entry)));
  return intoFolder || (!namesEntry && NamesFolder(path, name)) ? LocalTargetOf(path, name) : path;
}

std::string LineWorker::LocalSource(const QueueEntry& entry) const {
  return IsAbsolutePath(entry.source) ? entry.source : AddBackslash(defaults_.local.folder) + entry.source;
}

CopyResult LineWorker::Fail(const std::string& why) {
  if (progress_->State().cancelled) return kStopped;
  events_.Status(why, StatusKind::Error);
  if (!defaults_.unattended) Warn(host_, why, kFtpCaption);
  return kFailed;
}

CopyResult LineWorker::Download(const QueueEntry& entry, bool alone) {
  if (!entry.server && IsHttpUrl(entry.source)) return DownloadHttp(entry);
  const std::string_view remote = entry.server ? std::string_view(entry.source) : DelPathDelim(entry.source);
  return OnServer(
      entry, remote,
      [&](RemoteFolder& folder, std::string name) {
        FileData listed = entry.listed;
        listed.Name = name.empty() ? "." : name;
        if (!entry.server && !name.empty()) listed = FindOnServer(folder, name, std::move(listed));
        std::optional<std::string> local =
            LocalTarget(entry, name.empty() ? SplitUrl(remote).host : listed.Name);
        if (!local) return Fail(LoadLangString(text::kLocalNameInvalid));
        if (entry.seen && entry.seen->Swapped(FolderOf(*local)))
          return Fail(FormatText(text::kTargetFolderSwapped, ShortPath(FolderOf(*local))));
        events_.inFolder = listed.IsDir();
        return folder.Download(listed, *local);
      },
      alone);
}

CopyResult LineWorker::DownloadHttp(const QueueEntry& entry) {
  const std::optional<std::string> local = LocalTarget(entry, LocalNameOfUrl(entry.source).value_or(""));
  if (!local) return Fail(LoadLangString(text::kLocalNameInvalid));
  const UrlResult got =
      DownloadUrl({entry.source, *local, defaults_.firewall, headers_}, events_.Job(defaults_.unattended));
  if (got.result != TransferResult::Failed) return got.result == TransferResult::Done ? kDone : kStopped;
  if (got.exists) events_.leftOut = Events::LeftOut::Existing;
  if (!defaults_.unattended) Warn(host_, got.error, "Http");
  return got.exists ? kSkipped : kFailed;
}

CopyResult LineWorker::Upload(const QueueEntry& entry) {
  const std::string local = LocalSource(entry);
  events_.inFolder = IsDirectory(local);
  return OnServer(entry, entry.target, [&](RemoteFolder& folder, std::string name) {
    if (!entry.server) name = RemoteNameFor(name.empty() ? defaults_.local.mask : name, NameOf(local));
    if (!entry.server && !IsDirectory(local) && folder.LookAgain(name).value_or(FileData()).IsDir())
      name = AddSlash(name) + std::string(NameOf(local));
    return folder.Upload(local, name);
  });
}

CopyResult LineWorker::Bring(const QueueEntry& entry) {
  const std::string source = LocalSource(entry);
  const std::optional<std::string> target = LocalTarget(entry, NameOf(source));
  if (!target) return Fail(LoadLangString(text::kLocalNameInvalid));
  if (!operation_) {
    operation_.emplace(defaults_.unattended ? NobodyToAsk() : host_, progress_);
    operation_->flags = copyFlags_;
    // What cannot be brought costs no other file.
    if (defaults_.unattended) operation_->flags |= overwrite::kSkipExisting | overwrite::kSkipUnreadable;
  }
  const bool move = entry.kind == QueueEntry::Move;
  operation_->kind = move ? OperationKind::Move : OperationKind::Copy;
  operation_->speed.caption = LoadLangString(move ? text::kMoveAction : text::kCopyAction);
  if (IsDirectory(source) && !SameEntry(source, *target) && IsInside(*target, source))
    return Fail(FormatText(text::kIntoItself, ShortPath(source)) + ShortPath(*target) + "]\r" +
                LoadLangString(move ? text::kIntoItselfMoveEnd : text::kIntoItselfCopyEnd));
  // A line of a list names its folders by their paths alone.
  const SeenFolders seen = entry.seen ? entry.seen->Around({source, *target}) : SeenFolders();
  const std::optional<HeldPath> held = seen.HoldUnlessSwapped(source);
  if (!held) return Fail(LoadLangString(text::kFolderHasChanged));
  operation_->targetFolders = seen;
  const CopyResult result = BringEntry(*operation_, *held, *target).result;
  if (result == kDone || !defaults_.unattended) return Stops(result) ? kStopped : result;
  return progress_->State().cancelled ? kStopped : kFailed;
}

// Connects and goes to the folder that `remote` lies in, and runs `work` with the name that it has there.
CopyResult LineWorker::OnServer(const QueueEntry& entry, std::string_view remote, const InFolder& work,
                                bool single) {
  std::string name(remote);
  if (!entry.server && IsUrl(remote)) {
    name = StrAfterLast(SplitUrl(remote).path, '/');
    folderUrl_ = remote.substr(0, remote.size() - name.size());
  }
  if (!entry.server && NeedsTls(folderUrl_)) return Fail(LoadLangString(text::kNoEncryptedServers));
  if (!entry.server && folderUrl_.empty()) return Fail(LoadLangString(text::kNoHostSelected));
  if (!Connect(entry.server ? entry.server->settings : SettingsForUrl(folderUrl_, defaults_.firewall)))
    return Fail(LoadLangString(text::kConnectFailed));

  const TransportUse use(*transport_, events_.Job(defaults_.unattended));
  const std::string written = entry.server ? entry.server->path : SplitUrl(AddSlash(folderUrl_)).path;
  const std::string_view wanted = entry.kind == QueueEntry::Upload ? std::string_view() : name;  // must exist
  if (!(entry.server ? transport_->BeInDirectory(written) : EnterUrlFolder(*transport_, written, wanted)))
    return Fail(FolderNotFoundText(written));
  const Manner manner{.options = entry.server ? entry.server->options : defaults_.options,
                      .single = single,
                      .persistent = true};
  const std::string path = transport_->GetDirectory();
  if (!folder_ || folder_->Path() != path) folder_.emplace(*transport_, path, manner, flags_);
  folder_->Change(manner);  // what it knows of the files that were sent there stays
  const CopyResult end = work(*folder_, std::move(name));
  // Only the user ends the queue: a lost server costs this line.
  const bool lost = !transport_->Connected() || defaults_.unattended;
  return end == kStopped && lost && !transport_->Cancelled() ? kFailed : end;
}

bool LineWorker::Connect(ConnectionSettings wanted) {
  const auto same = [&](const ConnectionSettings& other) {
    return other.SameAccount(wanted) && other.firewall.number == wanted.firewall.number;
  };
  if (transport_ && transport_->Connected() && same(transport_->Settings())) return true;
  Disconnect();
  const auto known = std::ranges::find_if(logins_, same);
  if (known != logins_.end() && wanted.password.empty()) wanted.password = known->password;
  transport_ = MakeTransport(wanted);
  TransportJob job = events_.Job(!std::exchange(mayAskLogin_, !defaults_.unattended));
  job.mayBeAlone = defaults_.unattended;
  const TransportUse use(*transport_, job);
  if (transport_->Connect() != ConnectResult::Connected) return false;
  (known == logins_.end() ? logins_.emplace_back() : *known) = transport_->Settings();
  return true;
}

void LineWorker::Disconnect() {
  folder_.reset();
  if (transport_ && transport_->Connected()) {
    const TransportUse use(*transport_, events_.Job(true));
    transport_->Disconnect();
  }
  transport_.reset();
}

}  // namespace remote
