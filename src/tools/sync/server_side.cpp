#include <algorithm>
#include <climits>
#include <ranges>
#include <unordered_map>
#include <utility>

#include "fileops/question_buttons.h"
#include "foundation/files/look_up.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/connections/remote_folder.h"
#include "remote/connections/slots.h"
#include "remote/ftp/ftp_client.h"
#include "remote/transfer_notes.h"
#include "tools/sync/server_times.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

using namespace remote;

constexpr int kDeepest = 64;  // some servers show a link to a parent as a folder

SyncFile FileOf(const FileData& entry, double hourOffset) {
  return {.name = entry.Name,
          .size = entry.Size,
          .time = LocalTimeOf(entry, hourOffset),
          .link = (entry.Flags & flag::kLink) != 0,
          .dateOnly = (entry.Flags & flag::kDateOnly) != 0,
          .oddSecond = (entry.Flags & flag::kOddSecond) != 0};
}

std::string PathBelow(const std::string& base, std::string_view folder) {
  return folder.empty() ? base : AddSlash(base) + ReplaceChar(DelBackslash(folder), '\\', "/");
}

bool CanSetDates(const TProtoFtp& ftp) {
  const auto* server = dynamic_cast<const TBrennFtp*>(&ftp);
  return server && server->UploadsKeepDates();
}

// The transfers of one direction, which share their answers "for all".
class ServerWork {
 public:
  ServerWork(TProtoFtp& ftp, std::string base, SyncRun& run) : ftp_(ftp), base_(std::move(base)), run_(run) {
    flags_.overwriteAll = run.operation.flags & overwrite::kAll;
    flags_.skipAll = run.operation.flags & overwrite::kSkipExisting;
  }
  ~ServerWork() {
    if (flags_.overwriteAll) run_.operation.flags |= overwrite::kAll;
    if (flags_.skipAll) run_.operation.flags |= overwrite::kSkipExisting;
  }

  bool Download(const Transfer& transfer, const std::string& folder) {
    const SyncFile& file = transfer.file;
    std::string local = folder + transfer.target;
    if (!CheckFoldersOnWay(transfer, folder, run_.operation)) return false;
    if (ForceCreateDir(FolderOf(local)) && !IsDirectory(FolderOf(local)))
      return SkipUnmadeFolder(run_, FolderOf(local));
    RemoteFolder& there = FolderAt(FolderOf(file.name));
    const std::string name(NameOf(file.name));
    const SyncFile now = LookAgain(name).value_or(file);
    // It may have been written since the comparison. A link is taken as it was listed.
    const SyncFile& taken = now.link || !HasDate(now.time) ? file : now;
    const FileData entry{.Name = name, .Size = taken.size, .DateTime = taken.time};
    const bool unforeseen = transfer.IsUnforeseenIn(folder) || (transfer.replaces && now.IsLessThan(file));
    const CopyResult end = Transferred(file, unforeseen, [&] { return there.Download(entry, local); });
    if (end == kDone && taken.oddSecond) (void)SetTime(local, PackedToFileTime(taken.time) + 1'000'000'000);
    return end != kStopped && (end != kFailed || there.AskToGoOn(file.name));
  }

  bool Upload(const Transfer& transfer, const std::string& folder) {
    std::string target = transfer.target;
    if (run_.lowerCase)
      target = target.substr(0, transfer.existingLength) + Lower(target.substr(transfer.existingLength));
    const std::string path = AddSlash(PathOf(FolderOf(target)));
    if (!run_.unmadeFolder.empty() && path.starts_with(run_.unmadeFolder)) return true;
    if (const std::string link =
            LinkOnWayTo(FolderOf(std::string_view(target).substr(0, transfer.existingLength)));
        !link.empty())
      return SkipBehindLink(run_, AddSlash(link));
    constexpr int kLongRunMs = 10'000;  // others write to the folder, too
    if (NowMs() - datesTakenMs_ > kLongRunMs) TakeOverDates();
    if (!folder_ || AddSlash(folder_->Path()) != path) {
      TakeOverDates();
      if (!MakeFolders(FolderOf(target))) return SkipUnmade();
    }
    RemoteFolder& there = FolderAt(FolderOf(target));
    const std::string local = folder + transfer.file.name;
    std::string name(NameOf(target));
    Entry before;
    const std::optional<SyncFile> former = LookAgain(name);
    const bool unforeseen = transfer.IsUnforeseen(former.value_or(Unknown())) ||
                            transfer.BringsLessFrom(folder) ||
                            (transfer.replaces && IsLaterThere(name, local));
    const CopyResult end = Transferred(transfer.file, unforeseen, [&] {
      (void)Stat(local, before);
      return there.Upload(local, name);
    });
    if (before.IsPlainFile() && ftp_.Cancelled() && ftp_.LastUpload() == TProtoFtp::Sent::Part)
      MakeLookOld(name, local, former);
    if (end == kDone || (end == kFailed && ftp_.LastUpload() != TProtoFtp::Sent::Nothing))
      NoteSent(run_, base_, AddSlash(there.Path()) + name);
    const bool dated = end == kDone && SendDate(name, before.modified);
    if (end == kDone && before.IsPlainFile() && run_.keepsDatesInStep)
      sent_.push_back({local, name, before, dated});
    return end != kStopped && (end != kFailed || there.AskToGoOn(local));
  }

  bool Delete(const SyncFile& file) {
    RemoteFolder& there = FolderAt(FolderOf(file.name));
    const std::string name(NameOf(file.name));
    run_.operation.progress->Names(DisplayName(AddSlash(there.Path()) + name), {});
    const std::optional<SyncFile> now = LookAgain(name);
    const auto firstMissing = [&](const std::string& folder, std::set<std::string> names) {
      const FolderListing listing = RemoteFolder(ftp_, folder).ListWhole().value_or(FolderListing());
      for (const FileData& entry : listing.entries) names.erase(entry.Name);
      return listing.whole && !names.empty() ? std::optional(*names.begin()) : std::nullopt;
    };
    const Deleting deleting = CheckRenamed(run_, AddSlash(there.Path()) + name, firstMissing);
    if (ftp_.Cancelled()) return false;
    if (deleting != Deleting::Allowed) return deleting == Deleting::Spared;
    if (!now) return true;
    if (const std::string link = LinkOnWayTo(FolderOf(file.name)); !link.empty())
      return SpareFolder(run_, AddSlash(link), FormatText(text::kLinkToOtherFolderSkipped, ShortPath(link)));
    if (now->LooksLike(file)) return there.Delete({.Name = name}) != kStopped;
    there.ForgetLook();
    return TellChanged(run_.operation, AddSlash(there.Path()) + name, Spared::FromDeleting);
  }

  // Where no date can be set, the local file takes the server's.
  void TakeOverDates() {
    const std::vector<Sent> sent = std::exchange(sent_, {});
    datesTakenMs_ = NowMs();
    const auto listing = sent.empty() ? std::nullopt : folder_->ListWhole();
    if (!listing) return;
    const auto* server = dynamic_cast<const TBrennFtp*>(&ftp_);
    std::unordered_map<std::string, const FileData*> exact, folded;
    for (const FileData& entry : listing->entries) exact[entry.Name] = folded[FoldCase(entry.Name)] = &entry;
    for (const Sent& each : sent) {
      const FileData* entry = exact[each.name] ? exact[each.name] : folded[FoldCase(each.name)];
      if (!entry || !HasDate(entry->DateTime) || (entry->Flags & flag::kDateOnly)) continue;
      const DosTime there = LocalTimeOf(*entry, run_.hourOffset),
                    here = FileTimeToPacked(each.before.modified);
      const bool dated = each.dated || (server && server->HasTakenDate(each.name, each.before.modified));
      const bool sameSize =
          run_.transferMode != 'I' || entry->Size == static_cast<std::int64_t>(each.before.size);
      // Else somebody has written it since.
      const bool ours = sameSize && (!dated || KeepsDate(there, here));
      if (ours && CompareDosTimes(there, here) != 0) SetLocalDate(each, PackedToFileTime(there));
    }
  }

 private:
  struct Sent {
    std::string local, name;
    Entry before;
    bool dated;
  };

  static SyncFile Unknown() { return {.link = true}; }  // like no listed file: links have no rows

  // A file that was edited meanwhile keeps the date that shows it.
  static void SetLocalDate(const Sent& sent, FileTime time) {
    if (Entry now; Stat(sent.local, now) == 0 && Unchanged(sent.before, now)) (void)SetTime(sent.local, time);
  }

  std::string PathOf(std::string_view folder) const { return PathBelow(base_, folder); }

  // The first one below the base; "" without.
  std::string LinkOnWayTo(std::string_view folder) {
    if (folder.empty()) return "";
    const auto [known, isNew] = links_.try_emplace(std::string(folder));
    if (!isNew) return known->second;
    std::string link = LinkOnWayTo(FolderOf(DelBackslash(folder)));
    if (link.empty() && (ftp_.IsLink(PathOf(folder)) || IsListedAsLink(DelBackslash(folder))))
      link = PathOf(folder);
    return links_[std::string(folder)] = std::move(link);
  }

  // A listing tells only the minute, so what was written there within the same one is not seen as newer.
  bool IsLaterThere(const std::string& name, const std::string& local) {
    constexpr FileTime kMinute = 60'000'000'000;
    Entry here;
    const std::optional<FileData> there = folder_->LookAgain(name);
    if (Stat(local, here) != 0 || !there || !HasDate(there->DateTime)) return false;
    const FileTime listed = PackedToFileTime(LocalTimeOf(*there, run_.hourOffset));
    if (here.modified < listed || here.modified >= listed + kMinute) return false;
    const auto written = WrittenAt(ftp_, name);
    return written && *written > here.modified && *written < here.modified + kMinute;
  }

  // Not every server tells of a single entry.
  bool IsListedAsLink(std::string_view folder) {
    const std::string above = PathOf(FolderOf(folder));
    if (!above_ || above_->Path() != above) above_.emplace(ftp_, above);
    const std::optional<FileData> now = above_->LookAgain(std::string(NameOf(folder)));
    return now && (now->Flags & flag::kLink);
  }

  RemoteFolder& FolderAt(std::string_view folder) {
    const Manner manner{
        .options = {.mode = static_cast<TransferMode>(run_.transferMode), .preserveDates = true},
        .resumesUploads = false,
        .keepsParts = false,  // after a crash a part would look newer than the whole
        .asksTimes = true};
    if (!folder_ || folder_->Path() != PathOf(folder))
      folder_.emplace(ftp_, PathOf(folder), manner, currentFlags_);
    return *folder_;
  }

  // The file with that name in the current remote folder. std::nullopt: there is none.
  std::optional<SyncFile> LookAgain(const std::string& name) {
    const std::optional<FileData> now = folder_->LookAgain(name);
    if (!now) return std::nullopt;
    return now->Name.empty() || now->IsDir() ? Unknown() : FileOf(*now, run_.hourOffset);
  }

  template <class Work>
  CopyResult Transferred(const SyncFile& file, bool unforeseen, Work work) {
    Operation& operation = run_.operation;
    if (!operation.progress->GoOn()) return kStopped;
    const std::int64_t size = std::max<std::int64_t>(file.size, 0);
    TransferFlags& flags = unforeseen ? unforeseenFlags_ : flags_;
    operation.progress->BeginFile(operation.doneBytes, size);
    currentFlags_ = flags;
    const CopyResult end = work();
    flags = currentFlags_;
    operation.doneBytes += size;
    return end;
  }

  // A connection that is lost meanwhile tells nothing about the folder, so it is asked for once more.
  bool EnterFolder(const std::string& path) {
    const auto enter = [&] { return ftp_.StayConnected() && ftp_.BeInDirectory(path); };
    return enter() || (!ftp_.Connected() && enter());
  }

  // Below the base, which must be there.
  bool MakeFolders(std::string_view folder) {
    if (EnterFolder(PathOf(folder))) return true;
    if (ftp_.Cancelled() || !ftp_.ReadyCheck()) return false;
    if (!folder.empty()) {
      const std::string_view parent = FolderOf(DelBackslash(folder));
      if (!MakeFolders(parent)) return false;
      RemoteFolder(ftp_, PathOf(parent)).MakeFolder(std::string(NameOf(DelBackslash(folder))));
      if (EnterFolder(PathOf(folder))) return true;
    }
    run_.unmadeFolder = AddSlash(PathOf(folder));
    return false;
  }

  bool SkipUnmade() {
    return !ftp_.Cancelled() && ftp_.ReadyCheck() &&
           AskUser(run_.operation.host,
                   TextAbout(text::kCannotCreateRemoteFolder, DisplayName(run_.unmadeFolder)),
                   LoadLangString(buttons::SkipCancel::kText)) == buttons::SkipCancel::kSkip;
  }

  // So that nobody takes the part for a new version, neither here nor on another computer.
  void MakeLookOld(const std::string& name, const std::string& local, const std::optional<SyncFile>& former) {
    const AfterCancel cleaning(ftp_);
    auto* server = dynamic_cast<TBrennFtp*>(&ftp_);
    if (!server || !ftp_.SendCommand("NOOP")) return;  // on a dead line each further look would take long
    folder_->ForgetLook();
    const std::optional<SyncFile> now = LookAgain(name);
    const auto here = [&](std::int64_t from, std::size_t count) { return PieceOfFile(local, from, count); };
    const auto there = [&](std::int64_t from, std::size_t count) {
      return server->ReadPiece(PathToServer(name), from, count);
    };
    if (now && now->link) return;
    // Some servers keep the former file until the new one is whole, and a colleague may have saved his
    // version.
    const bool foreign = !now || (former && now->LooksLike(*former)) ||
                         now->size > static_cast<std::int64_t>(ftp_.BytesSent());
    const auto mine = foreign ? std::optional(false) : BeginAlike(now->size, here, there, false);
    const FileTime old = PackedToFileTime(PackDosTime({1980, 1, 1}));
    const auto date = [&] {
      return CanSetDates(ftp_) ? ftp_.SendCommand(TBrennFtp::SettingDate(name, old)) : SendDate(name, old);
    };
    if (mine == false || (mine == true && date()))  // from now on the dates tell all
      ForgetUpload(ftp_.Settings(), AddSlash(folder_->Path()) + name);
  }

  bool SendDate(const std::string& name, FileTime time) {
    const auto* server = dynamic_cast<const TBrennFtp*>(&ftp_);
    if (!server || server->UploadsKeepDates()) return false;
    constexpr int kUseless = 3;  // a single file may be another user's
    if (datesRefused_ >= kUseless && !server->CanUseMdtm()) return false;
    const DosTime there = ServerTimeOf(FileTimeToPacked(time), run_.hourOffset, server->TellsUtc());
    const FileTime second = time - PackedToFileTime(FileTimeToPacked(time));  // which that has lost
    const std::string digits =
        FileTimeToDigits(FileTimeOfDigits(DosTimeToDigits(there)).value_or(0) + second);
    const bool set = ftp_.SendCommand("MDTM " + digits + " " + PathToServer(name));
    datesRefused_ = set ? INT_MIN : datesRefused_ + 1;
    return set;
  }

  TProtoFtp& ftp_;
  const std::string base_;
  SyncRun& run_;
  TransferFlags flags_, unforeseenFlags_;
  TransferFlags currentFlags_;  // one of these two, while a file is transferred
  std::optional<RemoteFolder> folder_;
  std::vector<Sent> sent_;                              // into that folder
  std::optional<RemoteFolder> above_;                   // the folder that was asked for links last
  std::unordered_map<std::string, std::string> links_;  // on the way to each folder
  int datesRefused_ = 0;                                // before one was taken
  std::int64_t datesTakenMs_ = NowMs();
};

class ServerSide : public SyncSide {
 public:
  using SyncSide::SyncSide;

  std::optional<SideListing> List(const SyncScan& scan, Side, const SyncSide&) override {
    const ConnectionUse ftp(ConnectionOf(base), scan.progress, scan.host);
    SideListing listing;
    someUnfinished_ = AnyUploadNoted();
    const bool listed = ftp && ListFolder(*ftp, FolderOnServer(base), scan, 0, listing.base, listing.unread);
    return listed ? std::optional(std::move(listing)) : std::nullopt;
  }

  // An upload that was cancelled or cut off may have arrived whole, or a colleague has sent his own version
  // since.
  Suspicion Suspect(const SyncFile& there, const SyncFile& local, const SyncScan& scan) override {
    if (!someUnfinished_) return {};
    const ConnectionUse ftp(ConnectionOf(base), scan.progress, scan.host);
    const auto upload =
        ftp ? UploadTo(ftp->Settings(), PathBelow(FolderOnServer(base), there.name)) : std::nullopt;
    if (!upload || there.size > upload->sent) return {};
    constexpr FileTime kClocksDiffer = 600'000'000'000;
    const bool same = local.size == upload->size && local.exactTime == upload->modified,
               late = there.Modified() > upload->ended + kClocksDiffer;
    const bool part = there.size < upload->size;
    if (part && there.size >= local.size) return {};
    if (part)
      return {late ? Leftover::Unclear : Leftover::Part, same || late ? Leftover::None : Leftover::Unclear};
    // All has arrived, but not its date. Elsewhere the local file would take the server's.
    return {same && !late && CanSetDates(*ftp) ? Leftover::Unclear : Leftover::None};
  }

  std::optional<std::string> ReadPiece(const SyncFile& file, std::int64_t from, std::size_t count,
                                       const SyncScan& scan) override {
    const ConnectionUse ftp(ConnectionOf(base), scan.progress, scan.host);
    auto* server = ftp ? dynamic_cast<TBrennFtp*>(&*ftp) : nullptr;
    if (!server || !server->StayConnected()) return std::nullopt;
    return server->ReadPiece(PathToServer(PathBelow(FolderOnServer(base), file.name)), from, count);
  }

  std::unordered_set<std::string> ChangedAmong(std::span<const SyncFile> files, SyncRun& run) override {
    const ConnectionUse ftp(ConnectionOf(base), *run.operation.progress, run.operation.host);
    std::unordered_set<std::string> names;
    std::optional<RemoteFolder> folder;
    for (const SyncFile& file : files) {
      const std::string path = PathBelow(FolderOnServer(base), FolderOf(file.name));
      if (ftp && (!folder || folder->Path() != path)) folder.emplace(*ftp, path, Manner{.asksTimes = true});
      const auto now = ftp ? folder->LookAgain(std::string(NameOf(file.name))) : std::nullopt;
      if (!now || now->Name.empty() || !FileOf(*now, run.hourOffset).LooksLike(file)) names.insert(file.name);
    }
    return names;
  }

  // By the time of a folder that is made there for a moment. "MDTM" would not do: by the same setting some
  // servers tell it in UTC or in their own zone.
  std::optional<double> HourOffset(Operation& operation, double known) override {
    const ConnectionUse ftp(ConnectionOf(base), *operation.progress, operation.host);
    if (ftp && ftp->TellsUtc()) return known;  // nothing depends on it
    const std::string folder = FolderOnServer(base), name = UnusedName();
    if (!ftp || !ftp->StayConnected() || !ftp->BeInDirectory(folder) || !ftp->MakeDirectory(name))
      return std::nullopt;
    const FileTime made = FileTimeNow();
    const FileData listed = RemoteFolder(*ftp, folder).LookAgain(name).value_or(FileData());
    const AfterCancel cleaning(*ftp);
    if (ftp->Connected()) ftp->RemoveDirectory(AddSlash(folder) + name);
    if (!HasDate(listed.DateTime) || (listed.Flags & flag::kDateOnly)) return std::nullopt;
    return MeasureHourOffset(made, listed.DateTime, known);
  }

  std::string ListedOtherwise(const std::string& folder, const std::vector<std::string>& lacking,
                              SyncRun& run) override {
    const ConnectionUse ftp(ConnectionOf(base), *run.operation.progress, run.operation.host);
    const std::string path = PathBelow(FolderOnServer(base), folder);
    const auto listing = ftp ? RemoteFolder(*ftp, path).ListWhole() : std::nullopt;
    if (!listing || !listing->whole || NamesOf(listing->entries) != listed_[path]) return path;
    // What cuts each listing at the same place, as a proxy can, does not hide a file that is asked for by
    // name.
    constexpr std::size_t kAskedSingly = 20;
    const auto isThere = [&](const std::string& name) {
      return !ftp->LastWritten(name).value_or("").empty();
    };
    return std::ranges::any_of(lacking | std::views::take(kAskedSingly), isThere) ? path : "";
  }

  LocalContents ContentsOfFiles(std::span<const SyncFile> files, Operation& operation) override {
    LocalContents contents{.copies = WorkFolder::Create()};
    const std::string folder = AddBackslash(contents.copies.Path());
    std::vector<Transfer> transfers;
    for (const SyncFile& file : files) transfers.push_back({file, file.name});
    SyncRun run{.operation = operation, .transferMode = CurrentSettings()->transferMode[0]};
    if (folder.empty() || !Fetch(transfers, folder, run)) return {};
    for (const SyncFile& file : files)
      if (PathExists(folder + file.name)) contents.files.push_back({folder + file.name});
    return contents;
  }

  bool Fetch(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    return ForEach(transfers, run,
                   [&](ServerWork& work, const Transfer& each) { return work.Download(each, folder); });
  }
  bool Put(std::span<const Transfer> transfers, const std::string& folder, SyncRun& run) override {
    return ForEach(transfers, run,
                   [&](ServerWork& work, const Transfer& each) { return work.Upload(each, folder); });
  }
  bool Delete(std::span<const SyncFile> files, SyncRun& run) override {
    return ForEach(files, run, [](ServerWork& work, const SyncFile& each) { return work.Delete(each); });
  }

 private:
  template <class Item, class Step>
  bool ForEach(std::span<const Item> items, SyncRun& run, Step step) const {
    const ConnectionUse ftp(ConnectionOf(base), *run.operation.progress, run.operation.host);
    if (!ftp) return false;
    if (!ftp->StayConnected() && !ftp->ReadyCheck()) return false;
    ServerWork work(*ftp, FolderOnServer(base), run);
    const bool done = std::ranges::all_of(items, [&](const Item& item) { return step(work, item); });
    work.TakeOverDates();
    return done;
  }

  // False: the server has not sent a listing, or only its beginning.
  bool ListFolder(TProtoFtp& ftp, const std::string& path, const SyncScan& scan, int depth,
                  ListedFolder& folder, std::vector<std::string>& unread) {
    scan.CountFolder();
    const auto listing =
        depth < kDeepest ? RemoteFolder(ftp, path, {.asksTimes = true}).ListWhole() : std::nullopt;
    folder.complete = listing && listing->whole;
    folder.withDotNames = listing && listing->withDotNames;
    if (!folder.complete) unread.push_back(path);
    if (!listing) return false;
    listed_[path] = NamesOf(listing->entries);
    for (const FileData& entry : listing->entries) {
      const std::size_t i = &entry - listing->entries.data();
      const std::string& name = entry.Name;
      if ((entry.Flags & flag::kLink) || IsDotDir(name) || name.find_first_of("/\\") != name.npos)
        folder.unlisted.push_back(name);
      else if (entry.IsDir() && scan.Enters(name, depth))
        ListFolder(ftp, AddSlash(path) + name, scan, depth + 1,
                   folder.folders.emplace_back(ListedFolder{name}), unread);
      else if (!entry.IsDir() && scan.Takes(name, depth)) {
        folder.files.push_back(FileOf(entry, scan.hourOffset));
        folder.files.back().listed = i < listing->listed.size() ? listing->listed[i] : entry.DateTime;
      }
    }
    return listing->end == kListingComplete || (listing->end == kListingRefused && !listing->entries.empty());
  }

  NamesByFolder listed_;
  bool someUnfinished_ = false;
};

}  // namespace

std::shared_ptr<SyncSide> MakeServerSide(const std::string& path) {
  const ConnectionPtr connection = ConnectionOf({.path = path});
  return connection
             ? std::make_shared<ServerSide>(connection->PlaceOf(path.size() > 2 ? path.substr(2) : "/"))
             : nullptr;
}

}  // namespace tools
