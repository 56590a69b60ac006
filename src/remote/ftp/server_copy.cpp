#include "remote/ftp/server_copy.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "platform/clock.h"
#include "platform/files/file.h"
#include "remote/ftp/ftp_client.h"
#include "remote/tree_transfer.h"

namespace remote {
namespace {

// Whether the source connection stands in that folder of the target's. A folder that is made there for a
// moment tells. Nothing: the target makes none.
std::optional<bool> StandsIn(TProtoFtp& source, TProtoFtp& target, std::string_view folder) {
  const std::string name = UnusedName();
  const std::string path = AddSlash(folder) + name;
  if (folder.empty()) return std::nullopt;
  const bool made = target.MakeDirectory(path);
  TreeCursor cursor(source);
  const bool seen = made && cursor.Enter(name, TreeCursor::Into::Selected);
  if (seen) cursor.Leave();
  const bool mayBeThere = made || target.Cancelled();
  const AfterCancel cleaning(target);
  if (mayBeThere && target.Connected()) target.RemoveDirectory(path);
  return made ? std::optional(seen) : std::nullopt;
}

// Gives a file the name of another, which goes.
bool PutInPlace(TProtoFtp& transport, std::string_view newFile, std::string_view name) {
  const AfterCancel whole(transport);  // half of it would leave either file under a temporary name
  if (transport.RenameFile(newFile, name)) return true;
  if (!transport.Connected()) return false;
  // Some servers rename nothing over a file that exists.
  const std::string old = std::string(FolderOf(name)) + UnusedName();
  const bool free = transport.RenameFile(name, old), moved = free && transport.RenameFile(newFile, name);
  if (moved && transport.DeleteFile(old)) return true;
  if (moved) transport.RenameFile(name, newFile);
  if (free) transport.RenameFile(old, name);
  transport.DeleteFile(newFile);
  return false;
}

bool IsFolder(TProtoFtp& transport, std::string_view name) {
  TreeCursor cursor(transport);
  if (!cursor.Enter(name, TreeCursor::Into::Selected)) return false;
  cursor.Leave();
  return true;
}

bool ListTheSame(TProtoFtp& one, TProtoFtp& other) {
  const auto alike = [](const ListEntry& a, const ListEntry& b) {
    return a.name == b.name && a.size == b.size && a.time == b.time;
  };
  return std::ranges::is_permutation(one.FreshListing().entries, other.FreshListing().entries, alike);
}

}  // namespace

bool SameFileCheck::IsSource(TProtoFtp& source, std::string_view sourceName, TProtoFtp& target,
                             std::string_view targetName, const NameList& there) {
  if (there.Find(targetName) == NameList::Match::None || !SameButForCase(sourceName, targetName))
    return false;
  if (!oneFolder_) oneFolder_ = StandsIn(source, target, target.GetDirectory());
  if (!oneFolder_) oneFolder_ = ListTheSame(source, target);
  return *oneFolder_;
}

class ServerCopy {
 public:
  using Result = ServerCopyResult;

  ServerCopy(TProtoFtp& source, TProtoFtp& target, TransferMode mode, bool targetPassive)
      : source_(dynamic_cast<TBrennFtp*>(&source)),
        target_(dynamic_cast<TBrennFtp*>(&target)),
        mode_(mode),
        targetPassive_(targetPassive),
        from_(source),
        to_(target) {
    if (!source_ || !target_) source.Job().host.Beep(BeepKind::Default);
  }
  bool Ready() const {
    return source_ && target_ && source_ != target_ && source_->ReadyCheck() && target_->ReadyCheck();
  }

  Result File(std::string_view sourceName, std::string_view targetName, std::uint64_t size, bool replaces) {
    if (OneAccount() && !AreApart(ReportedPath(*source_, sourceName), ReportedPath(*target_, targetName)))
      return Result::Failed;
    // The first copy shows whether the servers reach each other at all.
    const bool sure = !StoresFirst() || target_->session_.reached == source_->Settings().hostname;
    if (!replaces || (sure && !MayBeOneFile(sourceName, targetName)))
      return Send(sourceName, targetName, size, replaces);
    if (IsFolder(*target_, targetName)) return Result::Failed;
    const std::string beside = std::string(FolderOf(targetName)) + UnusedName();
    const Result result = Send(sourceName, beside, size, false);
    if (result == Result::Copied) return PutInPlace(*target_, beside, targetName) ? result : Result::Failed;
    if (storingForbidden_ && !MayBeOneFile(sourceName, targetName)) {
      targetPassive_ = true;  // then the source has to reach the target before that is emptied
      return Send(sourceName, targetName, size, true);
    }
    const AfterCancel cleaning(*target_);
    if (target_->Connected()) target_->DeleteFile(beside);
    return result;
  }

  Result Tree(std::string_view sourceDir, std::string_view targetDir, TransferFlags& flags,
              NameList& written) {
    if (!from_.Enter(sourceDir, TreeCursor::Into::Selected)) return Result::Failed;
    // Before the target is made, and again by what the server reports of it.
    const std::string top = source_->GetDirectory();
    Result result = Result::Failed;
    if ((!OneAccount() || AreApart(top, ReportedPath(*target_, targetDir))) &&
        to_.EnterOrMake(targetDir, false, TreeCursor::Into::Selected)) {
      top_ = target_->GetDirectory();
      if (!OneAccount() || AreApart(top, top_)) result = Level(flags, written);
      to_.Leave();
    }
    from_.Leave();
    const bool whole = from_.Result() == TransferResult::Done && to_.Result() == TransferResult::Done;
    return result == Result::Copied && !whole ? Result::Failed : result;
  }

 private:
  struct Side {
    TBrennFtp& ftp;
    std::string command;
    bool running = false, forbidden = false;
  };

  // One inode has one size and one date, whatever names lead to it.
  bool MayBeOneFile(std::string_view sourceName, std::string_view targetName) {
    const std::optional<FileTime> from = WrittenAt(*source_, sourceName),
                                  to = WrittenAt(*target_, targetName);
    return !from || !to ||
           (MayBeSameTime(*from, *to) && source_->SizeOf(sourceName) == target_->SizeOf(targetName));
  }

  Result Send(std::string_view sourceName, std::string_view targetName, std::uint64_t size, bool replaces) {
    Side from{*source_, "RETR " + TBrennFtp::Argument(sourceName)},
        to{*target_, "STOR " + TBrennFtp::Argument(targetName)};
    Side &passive = targetPassive_ ? to : from, &active = targetPassive_ ? from : to;
    passive.ftp.ReportFileTransfer(source_->Settings().hostname + source_->RemotePathOf(sourceName),
                                   target_->Settings().hostname + target_->RemotePathOf(targetName));
    target_->InvalidateCachedListing(target_->RemoteDirOf(targetName));
    // Systems of one kind have the same line ends, and a binary file survives.
    const bool alike = source_->session_.serverType == target_->session_.serverType;
    const TransferMode mode = alike ? TransferMode::Binary : source_->TransferTypeFor(mode_, sourceName);
    if (!source_->SetTransferType(mode) || !target_->SetTransferType(mode)) return Result::Failed;
    // The source must have shown that it can be read.
    if (replaces && StoresFirst() && !source_->CanRetrieve(sourceName, mode))
      return Result::FirstCommandRefused;

    const std::uint64_t whole = mode == TransferMode::Binary ? source_->SizeOf(sourceName).value_or(0) : 0;
    const std::int64_t since = NowMs();
    Result result = Connect(passive, active);
    if (result == Result::Copied) result = targetPassive_ ? ToListeningTarget(from, to) : Run(to, from);
    if (result == Result::Copied && whole > 0 && target_->SizeOf(targetName).value_or(whole) < whole)
      result = Result::Failed;
    if (result == Result::Copied) target_->session_.reached = source_->Settings().hostname;
    if (result == Result::Copied)
      passive.ftp.ReportCopied(sourceName, targetName, NowMs() - since, size == kUnknownSize ? 0 : size);
    Abort(from, to);
    storingForbidden_ = to.forbidden;
    const bool madeForNothing = result == Result::SecondCommandRefused && !replaces && StoresFirst();
    return madeForNothing && target_->DeleteFile(targetName) ? Result::FirstCommandRefused : result;
  }

  // STOR empties or makes the target at once.
  bool StoresFirst() const { return !targetPassive_ || target_->session_.dropsEarlyData; }

  bool OneAccount() const {
    const ConnectionSettings &a = source_->Settings(), &b = target_->Settings();
    const bool direct = a.firewall.mode == FirewallMode::Direct && b.firewall.mode == FirewallMode::Direct;
    return a.SameAccount(b) ||
           (direct && a.username == b.username && source_->session_.peer == target_->session_.peer);
  }

  static bool AreApart(const std::string& source, const std::string& target) {
    return !source.empty() && !target.empty() && !SameRemotePath(source, target) &&
           !LiesBelow(target, source);
  }

  // With its directory as the server names it, behind any links. "" when the way there or back fails.
  static std::string ReportedPath(TBrennFtp& ftp, std::string_view path) {
    if (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
    const std::string_view name = StrAfterLast(path, '/');
    if (name.size() == path.size()) return ftp.RemotePathOf(name);
    TreeCursor cursor(ftp);
    if (!cursor.Enter(path.substr(0, path.size() - name.size()), TreeCursor::Into::Selected)) return "";
    const std::string reported = ftp.RemotePathOf(name);
    cursor.Leave();
    return cursor.Ended() ? "" : reported;
  }

  Result Connect(Side& passive, Side& active) const {
    // Such a server, at both ends, stops listening when a PORT replaces an earlier one. PASV clears that.
    if (target_->session_.dropsEarlyData && OneAccount()) (void)active.ftp.control_.Exchange("PASV");
    const Reply listening = passive.ftp.control_.Exchange("PASV");
    const auto port = listening.Positive() ? ParsePasvReply(listening.line) : std::nullopt;
    if (!port) return Result::PasvRefused;
    return active.ftp.control_.Exchange("PORT " + PortArgument(*port)).Positive() ? Result::Copied
                                                                                  : Result::PortRefused;
  }

  // RETR goes first, so that a refused one costs no target. Some servers drop what arrives before STOR and
  // then wait for ever. Such a copy begins again, and from then on STOR goes first.
  Result ToListeningTarget(Side& from, Side& to) {
    constexpr int kPatienceMs = 2000;
    if (!target_->session_.dropsEarlyData) {
      if (!Begin(from)) return Result::FirstCommandRefused;
      if (!Begin(to)) return Result::SecondCommandRefused;
      const std::int64_t until = NowMs() + kPatienceMs;
      const std::optional<Result> early = WaitForEnd(from, to, until);
      if (!from.running) WaitForEnd(from, to, until);  // after a source that failed a sound target ends too
      if (from.running || !to.running || target_->Cancelled()) return early ? *early : *WaitForEnd(from, to);
      target_->session_.dropsEarlyData = true;
      Abort(from, to);
      if (const Result connected = Connect(to, from); connected != Result::Copied) return connected;
    }
    return Run(to, from, kPatienceMs);  // a listening server may not answer before the other one has come
  }

  static Result Run(Side& first, Side& second, int firstReplyMs = NetWait::kForever) {
    if (!Begin(first, firstReplyMs)) return Result::FirstCommandRefused;
    return Begin(second) ? *WaitForEnd(first, second) : Result::SecondCommandRefused;
  }

  static bool Begin(Side& side, int waitMs = NetWait::kForever) {
    side.forbidden = side.ftp.control_.Exchange(side.command, waitMs).Permanent();
    side.running = side.ftp.control_.ReplyDue();
    return side.running && !side.ftp.Cancelled();
  }

  // By turns: when one side fails, the other may wait for ever. Nothing: the time is over.
  static std::optional<Result> WaitForEnd(Side& one, Side& other, std::int64_t until = INT64_MAX) {
    constexpr int kTurnMs = 100;
    while (one.running || other.running) {
      if (NowMs() > until) return std::nullopt;
      for (Side* side : {&one, &other}) {
        if (!side->running) continue;
        const Reply reply = side->ftp.control_.ReadReply(kTurnMs);
        side->running = side->ftp.control_.ReplyDue();
        if (side->running ? side->ftp.Cancelled() : !reply.Positive()) return Result::Failed;
      }
    }
    return Result::Copied;
  }

  static void Abort(Side& one, Side& other) {
    for (Side* side : {&one, &other})
      if (std::exchange(side->running, false)) side->ftp.control_.AbortTransfer();
  }

  Result Level(TransferFlags& flags, NameList& written) {
    auto names = ListFtpDirNames(*target_);
    if (!names) return to_.PassOver("."), Result::Copied;
    const Listing listing = source_->ConfirmedListing();
    from_.CheckWhole(listing);
    if (listing.end == kListingBrokenOff) return Result::Copied;
    SameFileCheck check;
    for (const bool folders : {false, true}) {
      for (const ListEntry& entry : listing.entries) {
        if (entry.IsFolder() != folders) continue;
        const bool ends = inVain_ >= kFutile || from_.Ended() || to_.Ended();  // then the rest is named
        const Result result = ends      ? Result::Failed
                              : folders ? Descend(entry, flags, written)
                                        : Copy(entry, *names, check, flags, written);
        if (result == Result::Aborted || source_->Cancelled()) return result;
        if (!folders) inVain_ = result == Result::Copied ? 0 : inVain_ + (result == Result::Failed);
        if (result != Result::Copied) from_.PassOver(entry.name);
      }
    }
    return Result::Copied;
  }

  Result Copy(const ListEntry& entry, NameList& names, SameFileCheck& check, TransferFlags& flags,
              NameList& written) {
    std::string name = entry.name;
    if (name.find('/') != name.npos) return from_.PassOver(name), Result::Copied;
    const Choice choice = CheckUploadTarget(*target_, names, name, flags, written);
    if (!GoesOn(choice)) return choice == Choice::Cancel ? Result::Aborted : Result::Copied;
    if (check.IsSource(*source_, entry.name, *target_, name, names)) return Result::Failed;
    const bool replaces = names.Find(name) != NameList::Match::None;
    names.Insert(name);
    written.Insert(target_->RemotePathOf(name));
    return File(entry.name, name, entry.size, replaces);
  }

  Result Descend(const ListEntry& entry, TransferFlags& flags, NameList& written) {
    if (entry.IsLink() || !from_.Enter(entry.name)) return from_.PassOver(entry.name), Result::Copied;
    Result result = Result::Copied;
    if (IsTop(entry.name)) {
      result = Result::Failed;
    } else if (to_.EnterOrMake(entry.name, false)) {
      result = Level(flags, written);
      to_.Leave();
    } else {
      to_.PassOver(entry.name);
    }
    from_.Leave();
    return result;
  }

  // The source has reached the folder that receives the tree, which would have no end then.
  bool IsTop(std::string_view entered) {
    const std::string_view name = StrAfterLast(top_, '/');
    return (name.empty() || SameButForCase(name, entered)) && StandsIn(*source_, *target_, top_) == true;
  }

  TBrennFtp *source_, *target_;
  TransferMode mode_;
  bool targetPassive_;
  bool storingForbidden_ = false;    // the last file: its folder may take no new ones
  std::string top_;                  // of the target's tree
  static constexpr int kFutile = 3;  // when so many files in turn fail, the servers do not reach each other
  int inVain_ = 0;
  TreeCursor from_, to_;
};

ServerCopyResult CopyBetweenServers(TProtoFtp& source, TProtoFtp& target, std::string_view sourceName,
                                    std::string_view targetName, std::uint64_t size, TransferMode mode,
                                    bool targetPassive, bool replaces) {
  ServerCopy copy(source, target, mode, targetPassive);
  const auto result =
      copy.Ready() ? copy.File(sourceName, targetName, size, replaces) : ServerCopyResult::Failed;
  return result != ServerCopyResult::Copied && source.Cancelled() ? ServerCopyResult::Aborted : result;
}

ServerCopyResult CopyDirBetweenServers(TProtoFtp& source, TProtoFtp& target, std::string_view sourceDir,
                                       std::string_view targetDir, TransferMode mode, TransferFlags& flags,
                                       NameList& written, bool targetPassive) {
  ServerCopy copy(source, target, mode, targetPassive);
  const auto result =
      copy.Ready() ? copy.Tree(sourceDir, targetDir, flags, written) : ServerCopyResult::Failed;
  return result != ServerCopyResult::Copied && source.Cancelled() ? ServerCopyResult::Aborted : result;
}

}  // namespace remote
