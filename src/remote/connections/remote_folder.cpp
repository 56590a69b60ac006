#include "remote/connections/remote_folder.h"

#include <algorithm>
#include <utility>

#include "fileops/guards/seen_folders.h"
#include "fileops/question_buttons.h"
#include "foundation/files/entry_target.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/connections/boxes.h"
#include "remote/download_file.h"
#include "remote/transfer_notes.h"

namespace remote {
namespace {

constexpr int kAttempts = 3, kPersistentAttempts = 4, kReconnects = 6;
constexpr int kBetweenAttempts = 3000, kBetweenPersistentAttempts = 500,
              kBetweenReconnects = 1000;  // milliseconds
constexpr std::uint64_t kWorthResuming = 32768;

std::optional<Entry> LookAt(std::string_view path) {
  Entry entry;
  return Stat(path, entry) == 0 ? std::optional(entry) : std::nullopt;
}

// Done: a file that can be read, or a real folder.
CopyResult CheckReadable(const TransportJob& job, const std::string& local, Entry& entry) {
  using Buttons = buttons::SkipRetryAbort;
  for (;;) {
    if (Stat(local, entry) == 0 && !(entry.link && IsLinkOfAnotherUser(local)) &&
        (entry.IsFolder() ? !entry.link : File().Open(local, Access::Read) == 0))
      return kDone;
    if (job.unattended) return kFailed;
    job.host.Beep(BeepKind::Warning);
    const int answer = job.host.Ask({.text = FormatText(text::kCannotRead, DisplayName(local)),
                                     .buttons = LoadLangString(Buttons::kText)});
    if (answer != Buttons::kRetry) return answer == Buttons::kSkip ? kSkipped : kStopped;
  }
}

FolderListing DescribeAll(Listing listing) {
  FolderListing described{
      .end = listing.end, .whole = listing.IsWhole(), .withDotNames = listing.withDotNames};
  for (ListEntry& entry : listing.entries) described.entries.push_back(Describe(std::move(entry)));
  return described;
}

bool SameDate(const FileData& a, const FileData& b) {
  return !HasDate(a.DateTime) || !HasDate(b.DateTime) || a.DateTime == b.DateTime;
}

}  // namespace

bool LooksLike(const FileData& a, const FileData& b) {
  constexpr auto kKind = [](const FileData& entry) {
    return std::pair(entry.IsDir(), entry.Flags & flag::kLink);
  };
  return kKind(a) == kKind(b) && (a.IsDir() || (a.Size == b.Size && SameDate(a, b)));
}

FileData Describe(ListEntry entry) {
  FileData data{.Size = entry.IsFolder()             ? 0
                        : entry.size == kUnknownSize ? kSizeUnknown
                                                     : static_cast<std::int64_t>(entry.size),
                .DateTime = IsDateOnly(entry.time) ? entry.time - kUnknownTimeOfDay : entry.time,
                .UnixMode = entry.mode,
                .Attr = static_cast<std::uint8_t>(entry.attr & ~kRemoteLink)};
  if (entry.IsLink()) data.Flags |= flag::kLink;
  if (IsDateOnly(entry.time)) data.Flags |= flag::kDateOnly;
  if (entry.mode != 0) data.Flags |= flag::kModeValid;
  data.Name = std::move(entry.name);
  return data;
}

std::optional<FolderListing> RemoteFolder::List() {
  if (!transport_.Connected() || !transport_.BeInDirectory(path_)) return std::nullopt;
  return DescribeAll(transport_.CachedListing());
}

std::optional<FolderListing> RemoteFolder::ListWhole() {
  return ListWith(&TProtoFtp::ConfirmedListing);
}

std::optional<FolderListing> RemoteFolder::ListWith(Listing (TProtoFtp::*list)()) {
  std::optional<FolderListing> listing;
  for (int attempt = 0; attempt < 3 && !transport_.Cancelled() && StayConnected(); ++attempt) {
    if (!transport_.BeInDirectory(path_)) continue;
    listing = DescribeAll((transport_.*list)());
    if (manner_.asksTimes && !TakeTimes(*listing)) {
      listing->end = kListingBrokenOff;
      listing->whole = false;
    }
    if (listing->end != kListingBrokenOff) break;
  }
  return listing;
}

// False: the connection was lost meanwhile.
bool RemoteFolder::TakeTimes(FolderListing& listing) {
  if (!transport_.TellsUtc() || listing.entries.empty()) return true;
  const std::unordered_map<std::string, FileTime> written = transport_.TimesWritten();
  for (FileData& entry : listing.entries) {
    listing.listed.push_back(entry.DateTime);
    if (entry.IsDir()) continue;
    const auto found = written.find(entry.Name);
    const FileTime time = found != written.end() && found->second
                              ? found->second
                              : WrittenAt(transport_, entry.Name).value_or(0);
    entry.DateTime = time ? FileTimeToPacked(time) : kNoDosTime;
    entry.Flags = (entry.Flags & ~flag::kDateOnly) | flag::kZoneKnown;
    if (time > PackedToFileTime(entry.DateTime)) entry.Flags |= flag::kOddSecond;
  }
  return transport_.Connected();
}

std::optional<FileData> RemoteFolder::LookAgain(const std::string& name) {
  if (!seen_ || NowMs() - seen_->sinceMs > ListingHoldsMs(seen_->readInMs)) {
    const std::int64_t since = NowMs();
    FolderListing listing = ListWith(&TProtoFtp::FreshListing).value_or(FolderListing());
    seen_ = {.whole = listing.whole, .sinceMs = NowMs(), .readInMs = NowMs() - since};
    for (FileData& entry : listing.entries) seen_->entries[entry.Name] = std::move(entry);
  }
  if (const auto found = seen_->entries.find(name); found != seen_->entries.end()) return found->second;
  return seen_->whole ? std::nullopt : std::optional(FileData());
}

// What all commands share

bool RemoteFolder::Enter() {
  if (transport_.Cancelled() || (!StayConnected() && !transport_.ReadyCheck())) return false;
  if (transport_.BeInDirectory(path_)) return true;
  Tell(TextAbout(text::kTargetFolderNotFound, DisplayName(path_)), kFtpCaption);
  return false;
}

CopyResult RemoteFolder::Fail() const {
  return transport_.Cancelled() ? kStopped : kFailed;
}

CopyResult RemoteFolder::EndOf(TransferResult result) const {
  if (result == TransferResult::Aborted) return kStopped;
  if (result == TransferResult::LeftOut) return kSkipped;
  return result == TransferResult::Done ? kDone : Fail();
}

CopyResult RemoteFolder::Declined(Choice choice) const {
  return transport_.Cancelled() || choice == Choice::Cancel ? kStopped : kSkipped;
}

// An error that ends the operation, or only this entry when nobody is there to be told.
CopyResult RemoteFolder::Tell(std::string text, std::string caption) {
  if (transport_.Cancelled()) return kStopped;
  if (transport_.Job().unattended) {
    transport_.ReportStatus(text, StatusKind::Error);
    return kFailed;
  }
  Warn(transport_.Job().host, std::move(text), std::move(caption));
  return kStopped;
}

void RemoteFolder::Changed(std::string_view folder, std::string_view name) {
  const std::string entry = AddSlash(folder) + std::string(name);
  MarkStale(transport_.Settings(), folder);
  MarkStale(transport_.Settings(), transport_.RemoteDirOf(folder));  // there the folder has another date now
  MarkStale(transport_.Settings(), entry, true);
}

bool RemoteFolder::AskToGoOn(std::string_view name) {
  return AskYesNo(transport_.Job().host, TextAbout(text::kTransferFailedContinue, DisplayName(name)),
                  DisplayName(name)) == kYes;
}

// Downloads

CopyResult RemoteFolder::Download(const FileData& entry, std::string& local) {
  if (!Enter()) return kStopped;
  transport_.ReportFileTransfer(entry.Name, local);
  const auto tree = [&] {
    return EndOf(DownloadTree(transport_, entry.Name, local, flags_, manner_.options));
  };
  const bool link = entry.Flags & flag::kLink;  // a listing does not say what it leads to
  if (entry.IsDir() && (!link || LeadsToFolder(entry))) return tree();
  if (!Enter()) return kStopped;
  const CopyResult end = DownloadFile(Followed(entry), local);
  return end == kFailed && link && !entry.IsDir() && LeadsToFolder(entry) ? tree() : end;
}

bool RemoteFolder::LeadsToFolder(const FileData& entry) {
  return transport_.Connected() && transport_.EnterDirectory(entry.Name) && transport_.BeInDirectory(path_);
}

CopyResult RemoteFolder::DownloadFile(const FileData& entry, std::string& local) {
  const TransferMode mode = transport_.TransferTypeFor(manner_.options.mode, entry.Name);
  const ListEntry source{
      .name = entry.Name, .size = static_cast<std::uint64_t>(entry.SizeForSum()), .time = entry.DateTime};
  const Choice choice = CheckDownloadTarget(transport_, source, local, flags_, mode, manner_.single);
  if (!GoesOn(choice)) return Declined(choice);
  const DownloadNote note(transport_, local, source);
  const bool resume = choice == Choice::Resume;
  if (!resume && !manner_.keepsParts) return EndOf(FetchBeside(entry, local));
  DownloadBackup backup;  // the transport's own would outlive a further attempt that succeeds
  if (!resume && !backup.MoveAside(local)) return Fail();
  const TransferResult result = Fetch(entry, local, resume);
  if (!resume) backup.Finish(result == TransferResult::Done, &flags_.backups);
  return EndOf(result);
}

FileData RemoteFolder::Followed(FileData entry) {
  if (entry.Flags & flag::kLink) entry.DateTime = DateBehindLink(transport_, entry.Name, entry.DateTime);
  return entry;
}

CopyResult RemoteFolder::Resume(const FileData& listed, std::string local) {
  if (transport_.TransferTypeFor(manner_.options.mode, listed.Name) == TransferMode::Text)
    return Download(listed, local);
  if (!Enter()) return kStopped;
  const FileData entry = Followed(listed);
  if (GetPathKind(local) != PathKind::File)
    return Tell(LoadLangString(text::kNoLocalFileToResume), kFtpCaption);
  const std::optional<Entry> part = LookAt(local);
  if (part && IsOutdated(transport_, *part, {.name = entry.Name, .time = entry.DateTime})) {
    flags_.resumeAll = true;  // which asks about this one
    return Download(listed, local);
  }
  transport_.ReportFileTransfer(entry.Name, local);
  const TransferResult result = Fetch(entry, local, true);
  return result == TransferResult::NoResume ? Tell(LoadLangString(text::kServerCannotResume), kFtpCaption)
                                            : EndOf(result);
}

// A file that was written under that name meanwhile stays, and the download fails.
TransferResult RemoteFolder::FetchBeside(const FileData& entry, const std::string& local) {
  Entry old, unused;
  const bool replaces = StatItself(local, old) == 0;
  if (replaces && !old.link && !old.IsPlainFile()) return TransferResult::Failed;
  std::string part = local + ".part";  // the progress window shows it
  if (StatItself(part, unused) != io::kNotFound) part = HiddenNameBeside(local);
  const TransferResult result = Fetch(entry, part, false);
  if (result == TransferResult::Done) {
    const bool asSeen = replaces && !ChangedSince(local, old);
    if (asSeen && !old.link) TakeOverAccess(local, old, part);
    if ((asSeen ? Replace(part, local, true) : ::Rename(part, local)) == 0) return result;
  }
  (void)Remove(part);
  return result == TransferResult::Done ? TransferResult::Failed : result;
}

TransferResult RemoteFolder::Fetch(const FileData& entry, const std::string& local, bool resume) {
  const bool asText = transport_.TransferTypeFor(manner_.options.mode, entry.Name) == TransferMode::Text;
  const std::uint64_t size =
      entry.Flags & flag::kLink ? 0 : entry.SizeForSum();  // a link's is that of its text
  const bool isOwn = !resume, small = isOwn && manner_.persistent && size != 0 && size < kWorthResuming;
  std::optional<std::string> fetched =
      manner_.persistent && !small ? transport_.VersionOf(entry.Name) : std::nullopt;
  const std::optional<Entry> before = LookAt(local);
  std::uint64_t longest = resume && before ? before->size : 0;
  SeenFolders known;
  known.NoteIfNew(FolderOf(local));
  for (int attempt = 1;; ++attempt) {
    StayConnected();
    const Patience had = transport_.Job().events.patience;
    const TransferResult result =
        transport_.GetFile(entry.Name, local, size, manner_.options.mode, resume && !asText);
    if (result == TransferResult::Done && manner_.options.preserveDates) SetListedDate(local, entry.DateTime);
    if (result == TransferResult::Done || result == TransferResult::NoResume) return result;

    // What lies there may still be the old file, which must not be continued.
    const std::optional<Entry> now = LookAt(local);
    const bool written = now && (!before || !Unchanged(*before, *now));
    if (written) SetListedDate(local, entry.DateTime, true);
    if (transport_.Cancelled()) return result;
    resume = resume || written;
    if (manner_.persistent && written && now->size > longest) {
      longest = now->size;
      attempt = 0;
      transport_.Job().events.patience.RenewSince(had);
    }
    const bool again =
        !transport_.FailedLocally() &&
        (manner_.persistent ? attempt < kPersistentAttempts && (resume || !transport_.Connected())
                            : attempt < kAttempts && transport_.CanResume());
    if (again)
      Sleep(manner_.persistent ? kBetweenPersistentAttempts : kBetweenAttempts,
            transport_.Job().progress.StopToken());
    if (!Reconnect() || !again || known.Swapped(FolderOf(local))) return result;
    if (!resume) continue;
    // A server that does not tell its version costs no part that has come.
    const std::optional<std::string> there =
        fetched ? VersionAfterCut(transport_, entry.Name, [this] { return Reconnect(); }) : std::nullopt;
    if (!small && (!there || there == fetched)) continue;
    if (!isOwn) return result;
    (void)Remove(local);
    resume = false;
    fetched = there;
  }
}

bool RemoteFolder::Reconnect() {
  const std::stop_token stop = transport_.Job().progress.StopToken();
  for (int tries = manner_.persistent ? kReconnects : 1; !transport_.Connected() && !stop.stop_requested();) {
    if (transport_.Connect() == ConnectResult::Connected || --tries == 0) break;
    Sleep(kBetweenReconnects, stop);
  }
  return transport_.Connected() && transport_.BeInDirectory(path_);
}

// Servers hang up on those who are silent, and a panel or a question may be open for long.
bool RemoteFolder::StayConnected() {
  return transport_.StillConnected() || Reconnect();
}

// Uploads

void RemoteFolder::ForgetStaleTargets() {
  std::erase_if(targets_, [](const auto& each) {
    const TargetFolder& target = each.second;
    return !target.watch || target.watch->Stale() || target.names.IsOld();
  });
}

// Goes into the folder, and knows its names then.
CopyResult RemoteFolder::EnterTarget(std::string_view typedFolder) {
  const auto known = targets_.find(std::string(typedFolder));
  if (known == targets_.end()) {
    if (!Enter()) return kStopped;
    const std::string_view folder = typedFolder.size() > 1 ? DelPathDelim(typedFolder) : typedFolder;
    if (!folder.empty() && !transport_.SetDirectory(folder))
      return Tell(LoadLangString(text::kTargetFolderNotFound), kFtpCaption);
    TargetFolder target{.path = transport_.GetDirectory()};
    target.watch = std::make_unique<FolderWatch>(transport_.Settings(), target.path);
    std::optional<NameList> names = ListFtpDirNames(transport_);
    if (target.path.empty() || !names) return Tell(LoadLangString(text::kTargetFolderNotRead), kFtpCaption);
    target.names = std::move(*names);
    targets_.emplace(typedFolder, std::move(target));
  } else if (!StayConnected() && !transport_.ReadyCheck()) {
    return kStopped;
  } else if (!transport_.BeInDirectory(known->second.path)) {
    return Tell(LoadLangString(text::kTargetFolderNotFound), kFtpCaption);
  }
  return kDone;
}

// Asks for as long as the name exists, and again when the file has changed during the question; with a
// `local` file it may offer to resume. `self` in this folder is the file that gets the name. Nothing: the
// name may be used, and the connection stands in the target's folder.
std::optional<CopyResult> RemoteFolder::AskAboutName(std::string& name, const Entry* local,
                                                     std::uint64_t& resumeAt, std::string_view self) {
  for (std::optional<std::string> agreed;;) {  // to replace or resume what is in this state
    const std::string folder(FolderOf(name)), bare(NameOf(name));
    if (const CopyResult end = EnterTarget(folder); end != kDone) return end;
    TargetFolder& target = targets_[folder];
    const bool itself = SameButForCase(bare, self) && SameRemotePath(target.path, path_);
    const NameList::Match match =
        itself ? target.names.Find(bare) : FindOrAsk(transport_, target.names, bare);
    const ListedFile listed = target.names.FileOf(bare);
    if (match == NameList::Match::None) resumeAt = 0;
    if (match == NameList::Match::None) return std::nullopt;
    const bool exact = match == NameList::Match::Exact;
    const bool own = written_.Find(AddSlash(target.path) + bare) != NameList::Match::None;
    const std::uint64_t there = own || listed.size == kUnknownSize ? 0 : listed.size;
    const bool resumable =
        exact && manner_.resumesUploads && local && there <= local->size &&
        transport_.TransferTypeFor(manner_.options.mode, bare) != TransferMode::Text &&
        (transport_.AlwaysOffersResume() || (transport_.ResumeUploadSupported() && there >= kWorthResuming));
    // Nobody can be asked, and an earlier upload of this very file has broken off there.
    const bool unfinished = resumable && there > 0 && transport_.Job().unattended &&
                            IsPartOf(transport_.Settings(), AddSlash(target.path) + bare, there, *local);
    // "Resume" is no leave to go on with what was sent before this file was changed, nor "Resume all" to
    // replace one that is longer, and so no beginning of it.
    const bool all = flags_.resumeAll || unfinished;
    const ListEntry part{.name = bare, .size = listed.size, .time = listed.time};
    const auto ofOtherVersion = [&] {
      const std::string path = AddSlash(target.path) + bare;
      return MayBePart(transport_.Settings(), path, there) &&
             !IsPartOf(transport_.Settings(), path, there, *local);
    };
    const bool older = resumable && (all || resumeAt > 0) &&
                       (ofOtherVersion() || IsOlderThan(transport_, part, local->modified));
    const bool outdated = older || (all && local && there > local->size);
    const RequestKind kind = !exact      ? RequestKind::OverwriteOtherCase
                             : older     ? RequestKind::OverwriteOlder
                             : resumable ? RequestKind::OverwriteOrResume
                                         : RequestKind::Overwrite;
    const bool anyway = outdated || (own && flags_.ReplaceAll()), asks = anyway || !flags_.ReplaceAll();
    const std::string state = asks ? StateOf(transport_, target.names, bare) : "";
    if (agreed == state && !(older && resumeAt > 0)) return std::nullopt;
    std::string answer = bare;
    const Choice choice = unfinished && !older ? Choice::Resume
                                               : AskAboutTarget(transport_, kind, anyway, flags_, answer,
                                                                {local, bare, listed, true});
    if (!GoesOn(choice)) return Declined(choice);
    resumeAt = resumable && !older && choice == Choice::Resume ? there : 0;
    if (asks) targets_.erase(folder);
    agreed = answer == bare ? std::optional(state) : std::nullopt;
    if (!agreed) name = answer.starts_with('/') ? answer : folder + answer;
  }
}

CopyResult RemoteFolder::Upload(const std::string& local, std::string& name) {
  if (transport_.Cancelled()) return kStopped;
  ForgetStaleTargets();
  if (manner_.options.lowerCase) name = std::string(FolderOf(name)) + Lower(NameOf(name));
  transport_.ReportFileTransfer(local, name);
  Entry entry;
  if (const CopyResult end = CheckReadable(transport_.Job(), local, entry); end != kDone) return end;
  if (!entry.IsFolder()) return UploadFile(local, entry, name);

  const std::string folder(FolderOf(name)), bare(NameOf(name));
  if (const CopyResult end = EnterTarget(folder); end != kDone) return end;
  TargetFolder& target = targets_[folder];
  const bool missing = target.names.Find(bare) != NameList::Match::Exact;
  const TransferResult result = PutTree(transport_, local, bare, flags_, manner_.options, missing, written_);
  if (missing) target.names.Insert(bare);
  Changed(target.path, bare);
  return EndOf(result);
}

CopyResult RemoteFolder::UploadFile(const std::string& local, const Entry& entry, std::string& name) {
  std::uint64_t resumeAt = 0;
  if (const std::optional<CopyResult> end = AskAboutName(name, &entry, resumeAt)) return *end;
  const std::string bare(NameOf(name));
  TargetFolder& target = targets_[std::string(FolderOf(name))];
  const UploadNote note(transport_, AddSlash(target.path) + bare, entry);
  TransferResult result;
  for (int attempt = 1;; ++attempt) {
    const bool ready = StayConnected() && transport_.BeInDirectory(target.path);
    result = !ready     ? transport_.Failure()
             : resumeAt ? transport_.PutFile(local, bare, manner_.options.mode, true, resumeAt)
                        : SendFile(transport_, local, bare, manner_.options.mode, target.names);
    const bool small = entry.size <= TProtoFtp::kSmallUpload &&
                       transport_.TransferTypeFor(manner_.options.mode, bare) == TransferMode::Binary;
    if (result == TransferResult::Done && small && !transport_.CutShort({{bare, entry.size}}).empty())
      result = transport_.Failure();
    if (result != TransferResult::Failed || attempt == kAttempts || !transport_.CanResume()) break;
    if (!Sleep(kBetweenAttempts, transport_.Job().progress.StopToken())) break;
  }
  if (target.names.Find(bare) != NameList::Match::Exact) target.names.Insert(bare);  // a part of it, at least
  if (result == TransferResult::NameTaken) return UploadFile(local, entry, name);
  written_.Insert(AddSlash(target.path) + bare);
  Changed(target.path, bare);
  // What is there has shown itself to be no beginning of this file, so the question is another one now.
  return result == TransferResult::NoResume ? UploadFile(local, entry, name) : EndOf(result);
}

TakenFile RemoteFolder::Stamped(const FileData& entry) {
  return {entry, Enter() ? transport_.LastWritten(entry.Name).value_or("") : ""};
}

std::optional<TakenFile> RemoteFolder::ListAnew(const std::string& name) {
  ForgetLook();
  const std::optional<FileData> now = Enter() ? LookAgain(name) : std::nullopt;
  return now && !now->Name.empty() ? std::optional(Stamped(*now)) : std::nullopt;
}

// To a server, a connection that something on the way has cut is the end of the file.
bool RemoteFolder::LacksBytesOf(const std::string& local, const FileData& there) const {
  const std::optional<Entry> sent = LookAt(local);
  const bool comparable = transport_.SizesReliable() && there.Size >= 0 && !(there.Flags & flag::kLink) &&
                          transport_.TransferTypeFor(manner_.options.mode, there.Name) != TransferMode::Text;
  return sent && comparable && there.SizeForSum() < static_cast<std::int64_t>(sent->size);
}

CopyResult RemoteFolder::UploadBack(const std::string& local, TakenFile& taken) {
  std::string name = taken.listed.Name;
  for (;;) {
    const std::optional<TakenFile> now = ListAnew(name);
    // Whoever saves it back has agreed to replace the file that he took, but no other that came to its name.
    flags_ = {.overwriteAll = now.has_value()};
    if (!now) break;
    const bool known = !now->written.empty() && !taken.written.empty();
    if (LooksLike(now->listed, taken.listed) && (!known || now->written == taken.written)) break;
    if (AskYesNo(transport_.Job().host, FormatText(text::kRemoteFileChanged, DisplayName(name))) != kYes)
      return kSkipped;
    taken = *now;
  }
  manner_.resumesUploads = false;
  const TakenFile old = taken;
  for (int attempt = 1;; ++attempt) {
    const CopyResult end = Upload(local, name);
    const bool cut = !transport_.Connected(), sent = end == kDone || end == kFailed;  // perhaps only a part
    const std::optional<TakenFile> now = sent && Reconnect() ? ListAnew(taken.listed.Name) : std::nullopt;
    if (!now) {
      taken.isPart = cut || transport_.Cancelled();
      return end;
    }
    const bool refused =
        end != kDone && !old.isPart && LooksLike(now->listed, old.listed) && now->written == old.written;
    taken = *now;
    taken.isPart =
        !refused && name == taken.listed.Name && (end != kDone || LacksBytesOf(local, taken.listed));
    if (!taken.isPart) return end;
    if (attempt == kAttempts) return Fail();
    written_ = {};  // replacing the part is no question
    flags_.overwriteAll = true;
  }
}

// Changes on the server

// One that tells only its name is not compared.
bool RemoteFolder::HasChanged(const FileData& entry) {
  if (!HasDate(entry.DateTime) && entry.Size == 0 && !entry.IsDir()) return false;
  const std::optional<FileData> now = LookAgain(entry.Name);
  return now && !now->Name.empty() && !LooksLike(*now, entry);
}

CopyResult RemoteFolder::Spare(const FileData& changed) {
  const std::string why = FormatText(text::kRemoteChangedNotDeleted, DisplayName(changed.Name));
  if (transport_.Job().unattended) return Tell(why, "");
  ForgetLook();
  const int answer = AskUser(transport_.Job().host, why, LoadLangString(buttons::SkipCancel::kText));
  return answer == buttons::SkipCancel::kSkip ? kSkipped : kStopped;
}

CopyResult RemoteFolder::Delete(const FileData& entry, std::span<const FileData> later) {
  if (!Enter()) return kStopped;
  if (HasChanged(entry)) return Spare(entry);
  transport_.ReportFileTransfer(entry.Name, "");
  CopyResult end = kDone;
  if (entry.IsDir() && !(entry.Flags & flag::kLink))
    end = DeleteFolder(entry, later);
  else if (!transport_.DeleteFile(entry.Name) && !(entry.IsDir() && transport_.RemoveDirectory(entry.Name)))
    end = kFailed;
  Changed(path_, entry.Name);
  targets_.clear();
  return end == kFailed ? Tell(TextAbout(text::kFileNotDeleted, DisplayName(entry.Name)),
                               LoadLangString(text::kFileNotDeleted))
                        : end;
}

CopyResult RemoteFolder::DeleteFolder(const FileData& entry, std::span<const FileData> later) {
  using Buttons = buttons::OneAllSkip;
  const std::string& name = entry.Name;
  if (!transport_.CanRemove(name)) return kFailed;
  if (transport_.RemoveDirectory(name)) return kDone;
  if (transport_.Cancelled() || !transport_.Connected()) return kFailed;
  // Another date tells that something came or went in the folder, or that it is another one. Either way the
  // user has not seen what would go, so neither "All" nor an answer that was given before covers it.
  FileData now = LookAgain(name).value_or(entry);
  for (bool changed = !SameDate(now, entry); changed || !flags_.deleteAll;) {
    if (changed && transport_.Job().unattended) return Spare(entry);
    std::vector<std::string> names = {name};
    if (asked_.folders.empty())  // else they have been looked through before an earlier question
      for (const FileData& other : later)
        if (other.IsDir() && !(other.Flags & flag::kLink)) names.push_back(other.Name);
    LookThroughTrees(transport_, names, asked_);
    if (!Enter()) return kStopped;
    const std::string identity = transport_.IdentityOf(name);
    OperationHost& host = transport_.Job().host;
    host.Beep(BeepKind::Question);
    const int answer = host.Ask({LoadLangString(changed ? text::kDeleteChangedTree : text::kDeleteRemoteTree),
                                 DisplayName(name), LoadLangString(Buttons::kDeleteText)});
    if (answer == Buttons::kSkip) return kSkipped;
    if (answer != Buttons::kThisOne && answer != Buttons::kAll) return kStopped;
    flags_.deleteAll |= answer == Buttons::kAll;
    ForgetLook();  // during the question another entry may have taken the folder's name
    if (HasChanged(entry)) return Spare(entry);
    const FileData asked = std::exchange(now, LookAgain(name).value_or(entry));
    changed = !SameDate(now, asked) || transport_.IdentityOf(name) != identity;
    if (!changed) break;
  }
  const bool gone = RemoveTree(transport_, name, &asked_);
  const std::string top = transport_.RemotePathOf(name);
  std::erase_if(asked_.folders, [&](const auto& each) {
    return SameRemotePath(each.first, top) || LiesBelow(each.first, top);
  });
  const std::vector<std::string> spared = std::exchange(asked_.spared, {});
  if (gone) return kDone;
  return spared.empty() ? kFailed : Spare({.Name = spared.front()});
}

CopyResult RemoteFolder::Rename(const std::string& name, std::string target) {
  ForgetStaleTargets();
  if (const CopyResult end = EnterTarget(""); end != kDone) return end;
  if (const CopyResult end = EnterTarget(FolderOf(target)); end != kDone) return end;
  const auto sameFolder = [&] {
    return SameRemotePath(targets_[std::string(FolderOf(target))].path, targets_[""].path);
  };
  if (sameFolder() && SameRemotePath(NameOf(target), name)) return kSkipped;

  targets_[""].names.Remove(name);  // so that another case of its own name is no question
  std::uint64_t noResume = 0;
  std::optional<CopyResult> end = AskAboutName(target, nullptr, noResume, name);
  if (!end && !Enter()) end = kStopped;
  if (!end && !transport_.RenameFile(name, target)) end = Fail();
  if (end) {
    targets_[""].names.Insert(name);
    return *end;
  }
  targets_[""].names.Remove(name);  // the folder may have been listed again
  TargetFolder& there = targets_[std::string(FolderOf(target))];
  there.names.Insert(NameOf(target));
  written_.Insert(AddSlash(there.path) + std::string(NameOf(target)));
  Changed(path_, name);
  Changed(there.path, NameOf(target));
  return kDone;
}

CopyResult RemoteFolder::MakeFolder(const std::string& name) {
  if (!Enter()) return kStopped;
  for (std::size_t end = name.find('/', 1); end != name.npos; end = name.find('/', end + 1))
    transport_.MakeDirectory(name.substr(0, end));  // may be there
  if (!transport_.MakeDirectory(name)) return Fail();
  Changed(path_, name);
  MarkStale(transport_.Settings(), transport_.RemoteDirOf(name));
  targets_.clear();
  return kDone;
}

CopyResult RemoteFolder::ChangeMode(const FileData& entry, int mode, int keep) {
  constexpr int kNineBits = 0777;
  if (!Enter()) return kStopped;
  const bool known = (entry.Flags & flag::kModeValid) && !(entry.Flags & flag::kLink);
  const int special = entry.UnixMode & ~kNineBits;  // set-group and the like, of which no box tells
  const int bits = (((entry.UnixMode & keep) | (mode & ~keep)) & kNineBits) | special;
  const bool hasBlank = entry.Name.find(' ') != entry.Name.npos;  // some servers want quotes then
  const bool done =
      (known || keep == 0) &&
      (transport_.ChangeMode(entry.Name, bits) ||
       (hasBlank && transport_.Connected() && transport_.ChangeMode(AddQuotes(entry.Name), bits)));
  MarkStale(transport_.Settings(), path_);
  return done ? kDone
              : Tell(TextAbout(text::kRemoteAttributesNotChanged, DisplayName(entry.Name)), "Zarvane");
}

// Targets

std::optional<CopyDestination> CheckLocalTarget(OperationHost& host, std::string_view typed,
                                                std::string_view defaultFolder, std::size_t count) {
  // The entries lie elsewhere: only their number counts, and no local file is one of them.
  const PanelEntries from{.folder = AddBackslash(defaultFolder),
                          .entries = std::vector<FileData>(count > 1 ? 2 : 1, FileData{.Name = "*"})};
  CopyDestination target = FindDestination(typed, from);
  // Where the line proposes the name of a single file, an archive may have brought a link of that name.
  const std::string itself(DelBackslash(target.folder));
  Entry there;
  const bool proposed = count == 1 && !typed.ends_with('\\') && target.mask == CopyDestination().mask;
  if (proposed && StatItself(itself, there) == 0 && there.link && !WantsToFollow(host, itself))
    return std::nullopt;
  if (target.refusal.empty()) return target;
  host.Beep(BeepKind::Warning);
  Warn(host, target.refusal, kFtpCaption);
  return std::nullopt;
}

std::optional<std::string> LocalPathFor(const CopyDestination& target, std::string_view name) {
  if (name.find("../") != name.npos)
    name = StrAfterLast(name, '/');  // no listing makes folders of its choice
  return LocalTargetOf(target.folder, TargetName(target.mask, name));
}

std::string RemoteNameFor(std::string_view mask, std::string_view name) {
  return ReplaceChar(FolderOf(mask), '\\', "/") + TargetName(NameOf(mask), name);
}

}  // namespace remote
