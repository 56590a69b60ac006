#include "remote/tree_transfer.h"

#include <algorithm>
#include <functional>
#include <random>

#include "fileops/copy/file_questions.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "platform/files/links.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/download_file.h"
#include "remote/transfer_notes.h"

namespace remote {
namespace {

constexpr std::size_t kDeepest = 256;
constexpr int kAttempts = 3, kAttemptPauseMs = 3000;
constexpr FileTime kSecond = 1'000'000'000;
constexpr FileTime kPartMark = 2 * kSecond;  // no listing of an older version has given such a date

// An unfinished download is dated before its source, or synchronising would send it back over that.
FileTime ListedTime(DosTime listed, bool part) {
  constexpr int kHoursOlder = 48;  // more than time zones and missing times of day can hide
  if (IsDateOnly(listed)) listed -= kUnknownTimeOfDay;
  return part ? PackedToFileTime(AddHoursToDosTime(listed, -kHoursOlder)) - kPartMark
              : PackedToFileTime(listed);
}

bool HasListedDate(const Entry& local, DosTime listed) {
  return HasDate(listed) &&
         (local.modified == ListedTime(listed, false) || local.modified == ListedTime(listed, true));
}

// Listings tell minutes, so such seconds are the mark of a part.
bool IsDatedAsPart(const Entry& local) {
  return local.modified % (60 * kSecond) == 60 * kSecond - kPartMark;
}

// What a download that broke off has left of this version of the source.
bool IsUnfinished(TProtoFtp& transport, const std::string& local, const Entry& existing,
                  const ListEntry& source) {
  return HasDate(source.time) && source.size != kUnknownSize && existing.size < source.size &&
         (existing.modified == ListedTime(source.time, true) ||
          DownloadNote::Exists(transport, local, source));
}

// From "213 20261231235958.123", in UTC. Nothing: the reply gives no time.
std::optional<FileTime> ParseServerTime(std::string_view reply) {
  reply.remove_prefix(std::min<std::size_t>(4, reply.size()));
  return FileTimeOfDigits(reply.substr(0, reply.find_first_not_of("0123456789")));
}

// When a file on the server was last written. A listing leaves open the time zone, and often the time.
std::optional<std::pair<FileTime, FileTime>> WrittenBetween(TProtoFtp& transport, const ListEntry& entry) {
  constexpr FileTime kDay = 86'400 * kSecond;
  if (const auto told = WrittenAt(transport, entry.name)) return std::pair(*told, *told + kSecond);
  const FileTime listed = ListedTime(entry.time, false);
  return HasDate(entry.time) ? std::optional(std::pair(listed - kDay, listed + 2 * kDay)) : std::nullopt;
}

// Whether the folder on the server is the local one, since its disk is this one.
bool IsLocalFolder(TProtoFtp& transport, std::string_view folder, std::string_view local) {
  const std::string probe = UnusedName(), path = AddSlash(folder) + probe;
  if (!transport.MakeDirectory(path)) return false;
  const bool there = IsDirectory(AddBackslash(local) + probe);
  transport.RemoveDirectory(path);
  return there;
}

constexpr DosTime DayOf(DosTime time) {
  return time >> 16;
}

// Whether the server's file is the one that is to be sent, under this or another name, since its disk is this
// one. Then its date follows that of the local file.
bool IsItself(TProtoFtp& transport, const std::string& path, std::string_view name, const NameList& names) {
  Entry local, now;
  if (names.Find(name) == NameList::Match::None || Stat(path, local) != 0) return false;
  const ListedFile there = names.FileOf(name);
  if (!there.link && there.size != kUnknownSize && there.size != local.size) return false;
  const auto written = WrittenAt(transport, name);
  if (written && !MayBeSameTime(local.modified / kSecond * kSecond, *written)) return false;
  const FileTime moved =
      written ? 2 * kSecond : -86'400 * kSecond;  // a listing does not tell more than minutes
  // Another user's file, or one on a medium that is only read.
  if (SetTime(path, local.modified + moved))
    return written && *written == local.modified / kSecond * kSecond &&
           IsLocalFolder(transport, transport.GetDirectory(), FolderOf(path));
  const auto then = written ? WrittenAt(transport, name) : std::nullopt;
  const auto listed = written ? std::nullopt : ListFtpDirNames(transport);
  if (Stat(path, now) == 0 && now.modified == local.modified + moved) (void)SetTime(path, local.modified);
  if (written) return then && *then == *written + moved;
  constexpr int kMinutesOfDay = 1440;
  return listed && HasDate(there.time) &&
         DayOf(listed->FileOf(name).time) == DayOf(AddMinutesToDosTime(there.time, -kMinutesOfDay));
}

// Whether the source has already arrived: going on with a file of its size brings nothing but compares its
// end.
bool IsWhole(TProtoFtp& transport, const std::string& local, const Entry& existing, const ListEntry& source,
             TransferMode mode) {
  if (!transport.SizesReliable() || existing.size != source.size) return false;
  if (source.size == 0) return HasDate(source.time);  // else the size is unknown
  return HasListedDate(existing, source.time) ||
         (!IsOutdated(transport, existing, source) &&
          transport.GetFile(source.name, local, source.size, mode, true) == TransferResult::Done);
}

// A new name is meant as everywhere else: a host path, or a name in the same folder.
Choice AskAboutLocal(TProtoFtp& transport, RequestKind kind, bool anyway, TransferFlags& flags,
                     std::string& local, const BothFiles& files = {}) {
  std::string answer = local;
  const Choice choice = AskAboutTarget(transport, kind, anyway, flags, answer, files);
  if (GoesOn(choice) && answer != local) local = WithTypedName(local, answer);
  return choice;
}

// A name that cannot be checked counts as one that exists. Before a file is sent to a free one, PutFile looks
// once more.
NameList::Match FindTarget(TProtoFtp& transport, NameList& names, std::string_view name) {
  if (name.find('/') != name.npos) return NameList::Match::Exact;
  if (names.IsOld()) {
    std::optional<NameList> now = ListFtpDirNames(transport);
    if (!now) return NameList::Match::Exact;
    names = std::move(*now);
  }
  return names.Find(name);
}

// A name that is a path would take a command out of the directory that was listed.
bool IsOneName(std::string_view name) {
  return name.find('/') == name.npos;
}

class TreeDownload {
 public:
  TreeDownload(TProtoFtp& transport, TransferFlags& flags, const TreeTransferOptions& options)
      : transport_(transport),
        flags_(flags),
        options_(options),
        cursor_(transport),
        targets_(transport.Job().unattended ? nullptr : &transport.Job().host) {}

  TransferResult Run(std::string_view remoteDir, std::string_view localDir) {
    if (!cursor_.Enter(remoteDir, TreeCursor::Into::Selected)) {
      if (cursor_.Ended()) cursor_.PassOver(remoteDir);
      return transport_.Failure();
    }
    EntryTarget top;
    if (targets_.Make(FolderOf(localDir), NameOf(localDir), EntryTargets::kFolder, top) == 0)
      Level(top_ = top);
    else
      cursor_.PassOver(localDir, top.told);
    cursor_.Leave();
    return cancelled_ ? TransferResult::Aborted : cursor_.Result();
  }

 private:
  void Level(const EntryTarget& target) {
    const std::string& folder = target.path;
    known_.Note(folder, !target.made);
    const std::string here = transport_.GetDirectory();
    Listing listing = transport_.ConfirmedListing();
    if (cursor_.IsBackAfterCut(here)) listing = transport_.ConfirmedListing();
    cursor_.CheckWhole(listing);
    if (listing.end == kListingBrokenOff) return;
    for (const bool folders : {false, true})
      for (const ListEntry& entry : listing.entries) {
        if (cancelled_) return;
        if ((entry.IsFolder() && !entry.IsLink()) != folders) continue;
        if (cursor_.Ended())
          cursor_.PassOver(AddSlash(here) + entry.name);
        else
          folders ? Descend(entry.name, folder, here) : Fetch(entry, folder);
      }
  }

  // The server's disk may be this one, and the folder where the connection stands the one that takes the
  // files.
  bool IsTarget(std::string_view name) {
    if (name != NameOf(top_.path)) return false;
    const std::string probe = UnusedName(), path = AddBackslash(top_.path) + probe;
    if (MakeDir(path)) return false;
    const bool there = cursor_.Enter(probe, TreeCursor::Into::Selected);
    if (there) cursor_.Leave();
    (void)RemoveDir(path);
    return there;
  }

  void Descend(const std::string& name, const std::string& folder, const std::string& here) {
    if (!cursor_.Enter(name) && !(cursor_.IsBackAfterCut(here) && cursor_.Enter(name)))
      return cursor_.PassOver(name);
    EntryTarget target;
    const bool made = !known_.Swapped(folder) && !IsTarget(name) &&
                      targets_.Make(folder, name, EntryTargets::kFolder, target) == 0;
    if (made) Level(target);
    cursor_.LeaveLater();
    (void)cursor_.IsBackAfterCut(here);
    if (!made) cursor_.PassOver(name, target.told);
  }

  void Fetch(const ListEntry& entry, const std::string& folder) {
    EntryTarget target;
    if (known_.Swapped(folder) || targets_.Make(folder, entry.name, EntryTargets::kFile, target))
      return cursor_.PassOver(entry.name, target.told);
    if (entry.IsLink() && entry.IsFolder() && IsDirectory(target.path))
      return cursor_.ReportLeftOut(entry.name);
    const TransferMode mode = transport_.TransferTypeFor(options_.mode, entry.name);
    ListEntry source = entry;
    if (entry.IsLink()) {
      source.size = kUnknownSize;
      source.time = DateBehindLink(transport_, entry.name, entry.time);
    }
    const Choice choice = CheckDownloadTarget(transport_, source, target.path, flags_, mode);
    cancelled_ = choice == Choice::Cancel;
    if (!GoesOn(choice)) return;

    const DownloadNote note(transport_, target.path, source);
    Entry old, now;
    const bool existed = Stat(target.path, old) == 0;
    const auto written = [&] { return Stat(target.path, now) == 0 && !(existed && Unchanged(old, now)); };
    const bool continues = choice == Choice::Resume;
    DownloadBackup backup;  // the transport's own would outlive a further attempt that succeeds
    if (!continues && !backup.MoveAside(target.path)) return cursor_.PassOver(entry.name);
    const TransferResult result = Get(source, folder, target.path, mode, continues, written);
    if (!continues) backup.Finish(result == TransferResult::Done, &flags_.backups);
    cancelled_ = result == TransferResult::Aborted;
    if (result == TransferResult::Done && options_.preserveDates) SetListedDate(target.path, source.time);
    if (result != TransferResult::Done && !known_.Swapped(folder) && written())
      SetListedDate(target.path, source.time, true);
    // A link may name a directory or nothing. One that has left a part of a file has failed like any file.
    if (result == TransferResult::Done) return;
    if (!entry.IsLink() || transport_.FailedLocally() || written()) return cursor_.PassOver(entry.name);
    cursor_.ReportLeftOut(entry.name);
  }

  // `continues`: the file was there before. `written`: whether there is anything new in it.
  TransferResult Get(const ListEntry& source, const std::string& folder, const std::string& local,
                     TransferMode mode, bool continues, const std::function<bool()>& written) {
    constexpr std::uint64_t kWorthResuming = 1 << 20;
    const std::string here = transport_.GetDirectory();
    const bool large = source.size != kUnknownSize && source.size >= kWorthResuming;
    const std::optional<std::string> fetched =
        continues || large ? transport_.VersionOf(source.name) : std::nullopt;
    bool resume = continues;
    for (int attempt = 1;; ++attempt) {
      const TransferResult result = transport_.GetFile(source.name, local, source.size, mode, resume);
      const bool cut = !transport_.StillConnected(),
                 mayGoOn = cut ? cursor_.IsBackAfterCut(here) : transport_.CanResume();
      if (result != TransferResult::Failed || !mayGoOn || attempt == kAttempts) return result;
      if (!cut && !Sleep(kAttemptPauseMs, transport_.Job().progress.StopToken())) return result;
      if (known_.Swapped(folder)) return result;
      const auto reconnect = [&] { return cursor_.IsBackAfterCut(here); };
      const bool same = fetched ? fetched == VersionAfterCut(transport_, source.name, reconnect) : !cut;
      if (continues && !same) return result;
      resume = same && (continues || written());
      if (!resume && written()) (void)Remove(local);
    }
  }

  TProtoFtp& transport_;
  TransferFlags& flags_;
  const TreeTransferOptions& options_;
  TreeCursor cursor_;
  EntryTargets targets_;
  EntryTarget top_;
  SeenFolders known_;       // nothing goes into what takes the place of one
  bool cancelled_ = false;  // also by an answer
};

class TreeUpload {
 public:
  TreeUpload(TProtoFtp& transport, TransferFlags& flags, const TreeTransferOptions& options,
             NameList& written)
      : transport_(transport), flags_(flags), options_(options), written_(written), cursor_(transport) {}

  TransferResult Run(std::string_view localDir, std::string_view remoteDir, bool createFirst) {
    const bool entered =
        !remoteDir.empty() && cursor_.EnterOrMake(remoteDir, createFirst, TreeCursor::Into::Selected);
    if (!remoteDir.empty() && !entered && !cursor_.Ended()) {
      transport_.ShowFtpError(text::kCannotCreateRemoteFolder, true);
      return transport_.Failure();
    }
    TreeWalk walk(localDir, {.stop = transport_.Job().progress.StopToken(), .enterStart = true});
    for (const TreeStep* step; !declined_ && (step = walk.Next());)
      cursor_.Ended() ? cursor_.PassOver(*step) : Take(*step, walk);
    while (!levels_.empty()) CloseLevel();
    if (entered) cursor_.Leave();
    return declined_ ? TransferResult::Aborted : cursor_.Result();
  }

 private:
  struct Level {
    bool entered = false;
    std::string path;
    NameList names;
    TProtoFtp::SentFiles sent = {};  // the small ones, which are looked after together
  };

  void Take(const TreeStep& step, TreeWalk& walk) {
    switch (step.kind) {
      case TreeStep::Folder:
        if (!OpenLevel(step) && !cursor_.Ended()) walk.SkipFolder();
        return;
      case TreeStep::FolderEnd:
        return CloseLevel();
      case TreeStep::File:
        return levels_.empty() ? cursor_.PassOver(step.path) : Send(step);
      case TreeStep::Failed:
        return cursor_.PassOver(step.path);
    }
  }

  std::string RemoteName(const TreeStep& step) const {
    return options_.lowerCase ? Lower(step.entry.name) : step.entry.name;
  }

  // The server's disk may be this one, and the folder the one that takes the files.
  bool IsTarget(const TreeStep& step, std::string_view name) {
    const std::string& top = levels_.front().path;
    return name == NameOf(top) && IsLocalFolder(transport_, top, step.path);
  }

  bool OpenLevel(const TreeStep& step) {
    const std::string name = RemoteName(step);
    bool entered = false;
    if (!levels_.empty() && !IsTarget(step, name)) {
      NameList& names = levels_.back().names;
      const auto enter = [&] {
        return cursor_.EnterOrMake(name, names.Find(name) != NameList::Match::Exact);
      };
      entered = enter() || (cursor_.IsBackAfterCut(levels_.back().path) && enter());
      if (entered) names.Insert(name);
    }
    const std::string path = transport_.GetDirectory();
    const auto list = [&] { return ListFtpDirNames(transport_); };
    auto names = entered || levels_.empty() ? list() : std::nullopt;
    if (cursor_.IsBackAfterCut(path)) names = list();
    if (!names && !cursor_.Ended()) cursor_.PassOver(step.path);  // else its files are counted
    const bool open = names.has_value();
    levels_.push_back({entered, path, std::move(names).value_or(NameList())});
    return open;
  }

  void CloseLevel() {
    const Level& level = levels_.back();
    if (!level.sent.empty() && !cursor_.Ended()) {
      const auto look = [&] { return transport_.CutShort(level.sent, level.names.Count()); };
      std::vector<std::string> cutShort = look();
      if (cursor_.IsBackAfterCut(level.path)) cutShort = look();
      for (const std::string& name : cutShort) cursor_.PassOver(name);
    }
    if (level.entered) cursor_.Leave();
    levels_.pop_back();
    if (!levels_.empty()) (void)cursor_.IsBackAfterCut(levels_.back().path);
  }

  // How much of this very file an earlier run has left there, when nobody can be asked; else 0.
  std::uint64_t PartOf(const TreeStep& step, const NameList& names, const std::string& name) {
    if (!transport_.Job().unattended || names.Find(name) != NameList::Match::Exact) return 0;
    const std::uint64_t there = names.FileOf(name).size;
    const std::string path = transport_.RemotePathOf(name);
    const bool isPart = there != kUnknownSize && written_.Find(path) == NameList::Match::None &&
                        IsPartOf(transport_.Settings(), path, there, step.entry);
    return isPart ? there : 0;
  }

  void Send(const TreeStep& step) {
    // One to a folder, or one that leads nowhere.
    if (step.entry.link && (!step.entry.IsPlainFile() || IsLinkOfAnotherUser(step.path)))
      return cursor_.ReportLeftOut(step.path);
    NameList& names = levels_.back().names;
    std::string name = RemoteName(step);
    const std::uint64_t part = PartOf(step, names, name);
    const Choice choice =
        part ? Choice::Go : CheckUploadTarget(transport_, names, name, flags_, written_, &step.entry);
    declined_ = choice == Choice::Cancel;
    if (!GoesOn(choice)) return;
    written_.Insert(transport_.RemotePathOf(name));
    const UploadNote note(transport_, transport_.RemotePathOf(name), step.entry);
    const auto send = [&] { return SendFile(transport_, step.path, name, options_.mode, names); };
    TransferResult result = part ? transport_.PutFile(step.path, name, options_.mode, true, part) : send();
    if (result == TransferResult::NoResume) {  // somebody has put another file there
      written_.Remove(transport_.RemotePathOf(name));
      ForgetUpload(transport_.Settings(), transport_.RemotePathOf(name));
      return Send(step);
    }
    if (result == TransferResult::NameTaken) {
      written_.Remove(transport_.RemotePathOf(name));
      names.Insert(name);
      if (std::exchange(askedAbout_, step.path) != step.path) return Send(step);         // which asks
      result = transport_.PutFile(step.path, name, options_.mode, false, kUnknownSize);  // as answered
    }
    for (int attempt = 1; cursor_.IsBackAfterCut(levels_.back().path) && attempt < kAttempts; ++attempt) {
      names.Insert(name);  // there may be a part
      result = send();
    }
    if (result == TransferResult::Done) {
      const bool binary = transport_.TransferTypeFor(options_.mode, name) == TransferMode::Binary;
      if (binary && step.entry.size <= TProtoFtp::kSmallUpload)
        levels_.back().sent.emplace_back(name, step.entry.size);
      return names.Insert(name);
    }
    const bool asks = result != TransferResult::Aborted && !transport_.Job().unattended && !cursor_.Ended();
    cursor_.PassOver(step.path, asks);
    declined_ =
        asks ? transport_.Job().host.Box({LoadLangString(text::kTransferFailedContinue), DisplayName(name),
                                          BoxButtons::YesNo, BoxIcon::Question}) != kYes
             : result == TransferResult::Aborted;
  }

  TProtoFtp& transport_;
  TransferFlags& flags_;
  const TreeTransferOptions& options_;
  NameList& written_;
  TreeCursor cursor_;
  std::vector<Level> levels_;
  std::string askedAbout_;  // the last file whose name was taken though no listing shows it
  bool declined_ = false;
};

TreeCursor::Into WayOfDeletion(std::string_view name) {
  return IsOneName(name) ? TreeCursor::Into::Own : TreeCursor::Into::Selected;
}

ListedFile AsListed(const ListEntry& entry) {
  return entry.IsFolder() ? ListedFile{.link = entry.IsLink()}
                          : ListedFile{entry.size, entry.time, entry.IsLink()};
}

void LookInto(TProtoFtp& transport, TreeCursor& cursor, std::string_view name, std::int64_t until,
              SeenTree& seen) {
  if (!cursor.Enter(name, WayOfDeletion(name))) return;
  const Listing listing = transport.FreshListing();
  if (listing.IsWhole()) AddNames(listing, seen.folders[transport.GetDirectory()] = {});
  for (const ListEntry& entry : listing.entries)
    if (entry.IsFolder() && !entry.IsLink() && IsOneName(entry.name) && !cursor.Ended() && NowMs() < until)
      LookInto(transport, cursor, entry.name, until, seen);
  cursor.Leave();
}

// Whether the entry has come or changed since the user was asked. Such a one is noted as spared.
bool IsNewIn(TProtoFtp& transport, SeenTree* seen, const ListEntry& entry) {
  if (!seen) return false;
  const auto folder = seen->folders.find(transport.GetDirectory());
  if (folder == seen->folders.end()) return false;
  const NameList& names = folder->second;
  if (names.Find(entry.name) == NameList::Match::Exact && names.FileOf(entry.name) == AsListed(entry))
    return false;
  seen->spared.push_back(transport.RemotePathOf(entry.name));
  return true;
}

bool RemoveFolder(TProtoFtp& transport, TreeCursor& cursor, std::string_view name, TreeCursor::Into into,
                  SeenTree* seen);

bool RemoveEntry(TProtoFtp& transport, TreeCursor& cursor, const ListEntry& entry, SeenTree* seen) {
  if (!IsOneName(entry.name) || IsNewIn(transport, seen, entry)) return false;
  if (entry.IsFolder() && !entry.IsLink())
    return RemoveFolder(transport, cursor, entry.name, TreeCursor::Into::Own, seen);
  transport.ReportFileTransfer(entry.name, "TRASH");
  if (transport.DeleteFile(entry.name)) return true;
  return !cursor.Ended() && entry.IsLink() && transport.RemoveDirectory(entry.name);
}

bool RemoveFolder(TProtoFtp& transport, TreeCursor& cursor, std::string_view name, TreeCursor::Into into,
                  SeenTree* seen) {
  // Some servers list a link as the folder that it leads to. The link goes so, and that folder stays.
  // One that may not be removed keeps what is in it.
  if (transport.RemoveDirectory(name)) return true;
  if (transport.MayNotRemove() || cursor.Ended() || !cursor.Enter(name, into)) return false;
  IoError end;
  for (bool more = true; more;) {
    const Listing listing = transport.FreshListing();
    end = listing.end;
    more = end == kListingRefused && !listing.entries.empty();  // it was cut, and shows the rest later
    if (end == kListingBrokenOff) break;
    for (const bool folders : {false, true})
      for (const ListEntry& entry : listing.entries) {
        if (cursor.Ended() || (entry.IsFolder() && !entry.IsLink()) != folders) continue;
        if (RemoveEntry(transport, cursor, entry, seen)) continue;
        cursor.PassOver(entry.name);
        more = false;
      }
    more &= !cursor.Ended();
  }
  cursor.Leave();
  // Some servers refuse to list an empty directory.
  return !cursor.Ended() && end != kListingBrokenOff && transport.RemoveDirectory(name);
}

Versions VersionsOf(TProtoFtp& transport, const BothFiles& files) {
  const ListedFile here{files.local->size, FileTimeToPacked(files.local->modified)};
  ListedFile there = files.listed;
  if (there.link) there.size = kUnknownSize;  // that of its text
  if (IsDateOnly(there.time)) there.time -= kUnknownTimeOfDay;
  if (const auto written = WrittenAt(transport, files.remote)) there.time = FileTimeToPacked(*written);
  return files.upload ? Versions{there, here} : Versions{here, there};
}

}  // namespace

Choice AskAboutTarget(TProtoFtp& transport, RequestKind kind, bool anyway, TransferFlags& flags,
                      std::string& name, const BothFiles& files) {
  TransportEvents& events = transport.Job().events;
  const bool asks = !transport.Job().unattended && (anyway || !(flags.skipAll || flags.ReplaceAll()));
  events.versions = asks && files.local ? VersionsOf(transport, files) : Versions();
  if (!anyway) return events.Request(kind, flags, name);
  TransferFlags anew{.deleteAll = flags.deleteAll, .backups = flags.backups};
  const Choice choice = events.Request(kind, anew, name);
  if (anew.skipAll || anew.skipOtherCase || anew.ReplaceAll()) flags = anew;
  return choice;
}

std::optional<FileTime> WrittenAt(TProtoFtp& transport, std::string_view name) {
  return ParseServerTime(transport.LastWritten(name).value_or(""));
}

bool MayBeSameTime(FileTime a, FileTime b) {
  return (a - b) % (900 * kSecond) == 0;
}

DosTime DateBehindLink(TProtoFtp& transport, std::string_view name, DosTime listed) {
  const auto written = WrittenAt(transport, name);
  return written ? FileTimeToPacked(*written) : listed;
}

bool IsOlderThan(TProtoFtp& transport, const ListEntry& entry, FileTime local) {
  const auto written = WrittenBetween(transport, entry);
  return written && written->second < local;
}

bool IsNewerThan(TProtoFtp& transport, const ListEntry& entry, FileTime local) {
  const auto written = WrittenBetween(transport, entry);
  return written && written->first > local;
}

// A source that another, older file has replaced is no more that of the part either.
bool IsOutdated(TProtoFtp& transport, const Entry& local, const ListEntry& source) {
  if (HasListedDate(local, source.time)) return false;
  return (HasDate(source.time) && IsDatedAsPart(local)) || IsNewerThan(transport, source, local.modified);
}

std::optional<std::string> VersionAfterCut(TProtoFtp& transport, std::string_view name,
                                           const std::function<bool()>& reconnect) {
  std::optional<std::string> version;
  for (int tries = kAttempts; tries > 0; --tries) {
    version = transport.VersionOf(name);
    if (transport.Connected() || !reconnect()) break;
  }
  return version;
}

bool CanCreate(std::string& local) {
  File test;
  const IoError error = test.Open(local, Access::Write, How::CreateNew);
  if (!error) return test.Close() == 0 && Remove(local) == 0;
  if (error == io::kBadName) local = std::string(FolderOf(local)) + PlainName(NameOf(local));
  return false;
}

Choice CheckDownloadTarget(TProtoFtp& transport, const ListEntry& source, std::string& local,
                           TransferFlags& flags, TransferMode mode, bool single) {
  const bool resumable = mode != TransferMode::Text;
  for (bool resumes = false;;) {
    Entry existing, seen;
    const bool exists = Stat(local, existing) == 0;
    const std::string asked = local;
    if (!exists || existing.IsFolder()) {
      if (!exists && CanCreate(local)) return Choice::Go;
      if (local != asked) continue;
      const Choice choice = AskAboutLocal(transport, RequestKind::CannotCreate, false, flags, local);
      if (!GoesOn(choice)) return choice;
      continue;
    }

    if (transport.Job().unattended && resumable && IsWhole(transport, local, existing, source, mode))
      return Choice::Skip;
    const bool all = flags.resumeAll || (transport.Job().unattended && resumable &&
                                         IsUnfinished(transport, local, existing, source));
    const bool outdated = (all || resumes) && IsOutdated(transport, existing, source);
    const bool backup = std::ranges::find(flags.backups, local) != flags.backups.end();
    Choice choice = Choice::Resume;
    if (all && !outdated && !backup) {
      // One of this size, but with another date, may hold something else. To resume it tells.
      const bool whole = transport.SizesReliable() && source.size != 0 && existing.size == source.size;
      if (whole && HasListedDate(existing, source.time)) return Choice::Skip;
    } else {
      const RequestKind kind = !resumable ? RequestKind::Overwrite
                               : outdated ? RequestKind::OverwriteOlder
                               : single   ? RequestKind::ResumeAborted
                                          : RequestKind::OverwriteOrResume;
      SeenFolders before;
      before.NoteIfNew(FolderOf(local));
      (void)StatItself(local, seen);
      choice = AskAboutLocal(transport, kind, all || backup, flags, local,
                             {&existing, source.name, {source.size, source.time}});
      if (!GoesOn(choice)) return choice;
      if (!CheckTargetFolder(transport.Job().host, before, local)) return Choice::Cancel;
      resumes = resumable && !outdated && choice == Choice::Resume;
      if (local != asked || ChangedSince(local, seen)) continue;
      if (resumes && IsOutdated(transport, existing, source)) continue;
    }
    if (choice == Choice::Go || !resumable || outdated) return Choice::Go;
    if (existing.attr & attr::kReadOnly)
      (void)SetAttributes(local, existing.OwnAttributes() & ~attr::kReadOnly);  // else the download fails
    return Choice::Resume;
  }
}

std::optional<std::string> LocalTargetOf(std::string_view folder, std::string_view name) {
  EntryTarget target;
  if (EntryTargets().Make(folder, name, EntryTargets::kFile, target)) return std::nullopt;
  return target.path;
}

void SetListedDate(std::string_view local, DosTime listed, bool part) {
  if (HasDate(listed)) (void)SetTime(local, ListedTime(listed, part));  // the contents are what counts
}

void AddNames(const Listing& listing, NameList& names) {
  for (const ListEntry& entry : listing.entries) names.Insert(entry.name, AsListed(entry));
  for (const std::string& line : listing.unreadLines) names.InsertUnread(line);
  names.readInMs = std::max(names.readInMs, listing.readInMs);
}

std::optional<NameList> ListFtpDirNames(TProtoFtp& transport) {
  const Listing listing = transport.FreshListing();
  if (listing.end == kListingBrokenOff) return std::nullopt;
  NameList names;
  AddNames(listing, names);
  return names;
}

NameList::Match FindOrAsk(TProtoFtp& transport, NameList& names, std::string_view name) {
  const NameList::Match match = names.Find(name);
  if (match != NameList::Match::None || transport.LastWritten(name).value_or("").empty()) return match;
  names = ListFtpDirNames(transport).value_or(NameList());
  if (names.Find(name) == NameList::Match::None) names.Insert(name);
  return names.Find(name);
}

std::string StateOf(TProtoFtp& transport, const NameList& names, std::string_view name) {
  const ListedFile listed = names.FileOf(name);
  return transport.LastWritten(name).value_or("") + " " + std::to_string(listed.time) + " " +
         std::to_string(listed.size);
}

Choice CheckUploadTarget(TProtoFtp& transport, NameList& names, std::string& name, TransferFlags& flags,
                         const NameList& written, const Entry* local) {
  std::optional<std::string> agreed;  // to replace what is in this state
  for (NameList::Match match; (match = FindTarget(transport, names, name)) != NameList::Match::None;) {
    const bool own = written.Find(transport.RemotePathOf(name)) != NameList::Match::None;
    const bool asks = own || !flags.ReplaceAll();
    const std::string there = asks ? StateOf(transport, names, name) : "";
    if (agreed == there) break;
    const std::string asked = name;
    const auto kind =
        match == NameList::Match::Exact ? RequestKind::Overwrite : RequestKind::OverwriteOtherCase;
    if (asks) names.Outdate();
    const BothFiles files{local, asked, names.FileOf(asked), true};
    const Choice choice = AskAboutTarget(transport, kind, own && flags.ReplaceAll(), flags, name, files);
    if (!GoesOn(choice)) return choice;
    agreed = name == asked ? std::optional(there) : std::nullopt;
  }
  return Choice::Go;
}

AfterCancel::AfterCancel(TProtoFtp& transport)
    : events_(transport.Job().events), use_(transport, {progress_, transport.Job().host, events_, true}) {}

AfterCancel::Events::Events(TransportEvents& log) : log_(log) {
  constexpr int kPatienceMs = 30'000;  // nobody can end a silence any more
  patience.leftMs = kPatienceMs;
}

std::string UnusedName() {
  return "zarvane-" + std::to_string(std::random_device()());
}

// An upload empties its target before anything is read.
TransferResult SendFile(TProtoFtp& transport, const std::string& local, const std::string& name,
                        TransferMode mode, const NameList& names) {
  const bool isFree = IsOneName(name) && names.Find(name) == NameList::Match::None;
  if (IsItself(transport, local, name, names)) return TransferResult::Done;
  const TransferResult result = transport.PutFile(local, name, mode, false, isFree ? 0 : kUnknownSize);
  // Small ones are not noted, so nobody could tell a part of them from a file later.
  Entry sent;
  const bool small = Stat(local, sent) == 0 && sent.size <= TProtoFtp::kSmallUpload;
  if (result == TransferResult::Failed && isFree && small &&
      transport.LastUpload() == TProtoFtp::Sent::Part && transport.Connected())
    (void)transport.DeleteFile(name);
  return result;
}

TransferResult DownloadTree(TProtoFtp& transport, std::string_view remoteDir, std::string_view localDir,
                            TransferFlags& flags, const TreeTransferOptions& options) {
  if (!transport.ReadyCheck()) return transport.Failure();
  return TreeDownload(transport, flags, options).Run(remoteDir, localDir);
}

TransferResult PutTree(TProtoFtp& transport, std::string_view localDir, std::string_view remoteDir,
                       TransferFlags& flags, const TreeTransferOptions& options, bool createFirst,
                       NameList& written) {
  if (!transport.CanChangeTrees() || !transport.ReadyCheck()) return transport.Failure();
  return TreeUpload(transport, flags, options, written).Run(localDir, remoteDir, createFirst);
}

void ReportUnsent(TProtoFtp& transport, std::string_view local) {
  TreeCursor cursor(transport);
  TreeWalk walk(local, {.stop = transport.Job().progress.StopToken(), .enterStart = true});
  while (const TreeStep* step = walk.Next()) cursor.PassOver(*step);
}

void LookThroughTrees(TProtoFtp& transport, const std::vector<std::string>& names, SeenTree& seen) {
  constexpr int kLongestLookMs = 3000;
  const std::int64_t until = NowMs() + kLongestLookMs;
  TreeCursor cursor(transport);
  for (const std::string& name : names)
    if (NowMs() < until) LookInto(transport, cursor, name, until, seen);
}

bool RemoveTree(TProtoFtp& transport, std::string_view name, SeenTree* seen) {
  if (!transport.CanChangeTrees() || !transport.ReadyCheck() || !transport.CanRemove(name)) return false;
  TreeCursor cursor(transport);
  return RemoveFolder(transport, cursor, name, WayOfDeletion(name), seen);
}

bool TreeCursor::MayStayIn(const std::string& directory, Into into) const {
  if (directory.empty()) return false;
  if (into == Into::Selected) return true;
  const std::string& parent = above_.back();
  if (into == Into::Own && parent.starts_with('/') && !LiesBelow(directory, parent)) return false;
  // Where a selected directory was entered from is no part of its tree.
  const auto tree = above_.begin() + (above_.size() > 1);
  return !LiesBelow(parent, directory) && std::find(tree, above_.end(), directory) == above_.end();
}

bool TreeCursor::Enter(std::string_view name, Into into) {
  if (Ended() || name.empty() || (into != Into::Selected && (!IsOneName(name) || IsDotDir(name))))
    return false;
  std::string here = goesTo_.empty() ? transport_.GetDirectory() : goesTo_;
  lost_ = here.empty() || above_.size() == kDeepest;
  const std::string path = PathOf(name);
  if (lost_ || !(IsOneName(path) ? transport_.EnterDirectory(path) : transport_.SetDirectory(path)))
    return false;
  above_.push_back(std::move(here));
  goesTo_.clear();
  if (MayStayIn(transport_.GetDirectory(), into)) return true;
  Leave();
  return false;
}

bool TreeCursor::EnterOrMake(std::string_view name, bool makeFirst, Into into) {
  if (!makeFirst && Enter(name, into)) return true;
  if (!Ended()) transport_.MakeDirectory(name);
  return Enter(name, into);
}

void TreeCursor::Leave() {
  const std::string back = std::move(above_.back());
  above_.pop_back();
  goesTo_.clear();
  if (Ended()) return;
  if (!StartsWithSlash(back)) transport_.DirectoryUp();
  lost_ = !transport_.Connected() || !transport_.BeInDirectory(back) ||
          !SameRemotePath(transport_.GetDirectory(), back);
}

void TreeCursor::LeaveLater() {
  if (!StartsWithSlash(above_.back())) return Leave();
  goesTo_ = std::move(above_.back());
  above_.pop_back();
}

std::string TreeCursor::PathOf(std::string_view name) const {
  return (goesTo_.empty() ? "" : AddSlash(goesTo_)) + std::string(name);
}

bool TreeCursor::IsBackAfterCut(const std::string& directory) {
  if (transport_.Connected() || gone_) return false;
  gone_ = !transport_.StayConnected();
  lost_ = gone_ || !transport_.BeInDirectory(directory);
  return !Ended();
}

void TreeCursor::PassOver(std::string_view name, bool told) {
  (told ? leftOut_ : failed_) = true;
  ReportLeftOut(name);
}

void TreeCursor::PassOver(const TreeStep& step) {
  if (step.kind == TreeStep::File || step.kind == TreeStep::Failed) PassOver(step.path);
}

void TreeCursor::CheckWhole(const Listing& listing) {
  if (listing.IsWhole()) return;
  if (listing.end == kListingBrokenOff || listing.entries.empty()) return PassOver(".");
  failed_ = true;
  transport_.ReportStatus("Not all was listed: " + DisplayName(transport_.GetDirectory()), StatusKind::Error);
}

void TreeCursor::ReportLeftOut(std::string_view name) const {
  if (transport_.Cancelled()) return;
  const std::string path = IsAbsolutePath(name) ? std::string(name) : transport_.RemotePathOf(PathOf(name));
  transport_.ReportStatus("Left out: " + DisplayName(path), StatusKind::Error);
}

bool TreeCursor::Ended() const {
  return lost_ || transport_.Cancelled() || !transport_.Connected();
}

TransferResult TreeCursor::Result() const {
  if (Ended() || failed_) return transport_.Failure();
  return leftOut_ ? TransferResult::LeftOut : TransferResult::Done;
}

}  // namespace remote
