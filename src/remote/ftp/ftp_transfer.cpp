// Data connections, and the downloads, uploads and listings that go over them.
#include <algorithm>
#include <memory>
#include <unordered_map>
#include <utility>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/file.h"
#include "platform/files/open_folder.h"
#include "platform/paths.h"
#include "remote/download_file.h"
#include "remote/ftp/ftp_client.h"
#include "remote/ftp/line_ends.h"
#include "remote/ftp/socks.h"
#include "remote/transfer_meter.h"

namespace remote {
namespace {

constexpr int kLookAroundMs = 200;  // while the data connection stands still: at the control connection
constexpr int kSilenceMs = 30'000;  // where nothing says that more must come
constexpr int kClosingMs = 10'000;  // for the end of the data, once all that was announced has come

std::uint64_t KnownSize(std::uint64_t size) {
  return size == kUnknownSize ? 0 : size;
}

}  // namespace

// One data connection and the command that uses it. Whatever ends it early also tells the server.
class FtpTransfer {
 public:
  using Sink = std::function<bool(std::string_view bytes)>;
  enum class Content {
    File,
    Replacement,  // for a file that may be there: a server empties it at STOR
    Listing,
  };

  FtpTransfer(TBrennFtp& ftp, TransferMode mode, Content content = Content::File)
      : ftp_(ftp),
        control_(ftp.control_),
        session_(ftp.session_),
        mode_(mode),
        converts_(mode == TransferMode::Text && content != Content::Listing),
        replaces_(content == Content::Replacement),
        stop_(ftp.Job().progress.StopToken()) {}
  ~FtpTransfer() { Abort(); }

  // The server takes the type while the data connection comes about, so that costs no time of its own.
  bool Open() { return OpenEitherWay() && ftp_.SetTransferType(mode_); }

  // Before Open: whether there is a file of that name shall be asked together with the port.
  void LookFor(std::string_view name) { sought_ = name; }
  bool Found() {
    if (!sought_.empty()) found_ = !ftp_.LastWritten(std::exchange(sought_, {})).value_or("").empty();
    return found_;
  }

  // Returns the first reply.
  Reply Begin(const std::string& command) {
    const bool inDoubt = active_ && !ThroughSocks() && !session_.restSent && MayTryPassive();
    const Reply reply = inDoubt ? BeginInDoubt(command) : BeginMeanwhile(command);
    running_ = reply.Preliminary();
    if (running_) session_.restSent = false;
    if (reply.Positive()) final_ = reply;
    return reply;
  }

  // `size` is that of the whole file or 0; `exact` when just that many bytes must come.
  bool Receive(std::uint64_t start, std::uint64_t size, bool exact, const Sink& sink) {
    TransferMeter meter = StartMeter(Direction::Download, start, size);
    if (!Accept()) return false;
    const auto complete = [&] { return exact && meter.Reached() == size; };
    for (std::int64_t silence = 0;;) {
      std::size_t count;
      const Net result = data_.Read(block_.get(), meter.BlockSize(), count, {stop_, kLookAroundMs});
      if (result == Net::Closed) break;
      if (result != Net::Done && result != Net::TimedOut) return false;
      silence = count ? 0 : silence + kLookAroundMs;
      if (silence >= kClosingMs && complete()) break;
      if (silence && !MoreMayCome(silence, exact || meter.Reached() == 0)) return false;
      std::string_view bytes(block_.get(), count);
      fromWire_ += count;
      if (converts_) bytes = lineEnds_.FromWire(bytes);
      if (!CheckText(bytes) || !sink(bytes) || !meter.Advance(bytes.size())) return false;
    }
    if (converts_ && !sink(lineEnds_.HeldBack())) return false;
    moved_ = meter.Reached() - start;
    if (!final_) Say(LoadLangString(text::kWaitingForServer));
    Finish(FtpControl::kReplyLimitMs);
    return final_ ? final_.Positive() : complete() && !ftp_.Cancelled();
  }

  bool Send(File& file, std::uint64_t start) {
    TransferMeter meter = StartMeter(Direction::Upload, start, file.Size());
    if (file.Seek(start) || !Accept()) return false;
    for (std::size_t count;;) {
      if (file.Read(block_.get(), meter.BlockSize(), count)) return false;
      if (count == 0) break;
      const std::string_view bytes(block_.get(), count);
      moved_ += count;
      if (!CheckText(bytes) || !SendBlock(converts_ ? lineEnds_.ToWire(bytes) : bytes, meter)) return false;
      if (!meter.Advance(count)) return false;
    }
    Finish(NetWait::kForever);
    return final_.Positive();
  }

  std::uint64_t Moved() const { return moved_; }
  std::uint64_t FromWire() const { return fromWire_; }  // in text mode more than Moved
  // How much a server must have of a text: where a line ends in one byte, it keeps one of CR LF.
  std::uint64_t LeastStored() const { return moved_ - lineEnds_.KeptCrs(); }
  // A binary file that would go as text may be a mistake. To be asked before its target is emptied.
  bool MaySend(File& file) {
    for (std::size_t count = 1; converts_ && !warned_ && count > 0 && !ftp_.Cancelled();)
      if (file.Read(block_.get(), TransferMeter::kLargestBlock, count) || !CheckText({block_.get(), count}))
        return false;
    return !ftp_.Cancelled();
  }
  const Reply& FinalReply() const { return final_; }

  // Closes at once: many servers read ABOR only then.
  void Abort() {
    if (std::exchange(running_, false) && !ftp_.IsVms()) control_.AbortTransfer();
    data_.Close();
    listener_.Close();
  }

 private:
  void Say(std::string_view line) const { ftp_.ReportStatus(line, StatusKind::Traffic); }
  bool ThroughSocks() const { return IsSocks(ftp_.settings_.firewall.mode); }

  TransferMeter StartMeter(Direction direction, std::uint64_t start, std::uint64_t size) {
    Say(LoadLangString(static_cast<int>(direction)));
    if (size) ftp_.Job().events.Percent(0);
    return {ftp_.Job(), direction, start, size, [this](const std::string& line) { Say(line); }};
  }

  bool OpenEitherWay() {
    if (session_.passive && OpenPassive()) return true;
    if (ftp_.Cancelled() || !control_.IsOpen()) return false;
    // Whether the server can call is seen only after the command.
    if (replaces_ && session_.pasvWorked && !session_.portWorked) return false;
    session_.passive &= session_.pasvWorked;
    return OpenActive();
  }

  // What works once is the way for all that follows, also for a second connection.
  bool OpenPassive() {
    session_.pasvTried = true;
    // In this order: some firewalls see a port only at the beginning of a packet.
    const bool looks = !sought_.empty() && session_.pasvWorked && session_.tellsTimes;
    const Reply reply = looks ? control_.ExchangeAhead("PASV", TBrennFtp::AskingWhenWritten(sought_))
                              : control_.Exchange("PASV");
    const auto server = reply.Positive() ? ParsePasvReply(reply.line) : std::nullopt;
    const bool connects = server && ConnectPassive(server->port);
    if (looks) found_ = !ftp_.WrittenBy(control_.ReadReply()).value_or("").empty(), sought_.clear();
    if (!connects) return false;
    active_ = false;
    return ftp_.settings_.passive = session_.passive = session_.pasvWorked = true;
  }

  // Data come from the server itself: the address in its reply could lead to any host of the user's network.
  bool ConnectPassive(std::uint16_t port) {
    const Endpoint server{session_.peer.address, port};
    // Once it has worked, a command that costs no file goes out while the connection comes about.
    const bool meanwhile = session_.pasvWorked && !replaces_;
    if (!ThroughSocks())
      return meanwhile ? data_.BeginConnect(server) == Net::Done : Call(data_, server, ftp_.Job());
    const std::string host = SplitHost(ftp_.settings_.hostname, kFtpPort).name;
    return AskProxy(SocksDialogue::Command::Connect, {host, port}).has_value();
  }

  std::optional<Endpoint> AskProxy(SocksDialogue::Command command, const HostAndPort& target) {
    SocksDialogue socks(data_, ftp_);
    if (!Call(data_, session_.peer, ftp_.Job()) ||
        socks.Handshake(command, target) != ConnectResult::Connected)
      return std::nullopt;
    return Endpoint{socks.Bound().address ? socks.Bound().address : session_.peer.address,
                    socks.Bound().port};
  }

  bool OpenActive() {
    std::optional<Endpoint> port;
    if (ThroughSocks())
      port = AskProxy(SocksDialogue::Command::Bind, SplitHost(ftp_.settings_.hostname, kFtpPort));
    else if (listener_.Listen({control_.Connection().Local().address}) == Net::Done)
      port = listener_.Local();
    else
      ftp_.ShowFtpError(text::kListenFailed);
    if (!port) return false;
    const Reply reply = control_.Exchange("PORT " + PortArgument(*port));
    if (reply.Positive()) return active_ = true;
    if (!reply) return false;
    if (MayTryPassive() && OpenPassive()) return true;
    ftp_.ShowFtpError(text::kPortCommandFailed);
    return false;
  }

  bool MayTryPassive() const { return !session_.portWorked && !session_.pasvTried; }

  // The data connection may still be coming about. Where it does not, a server may wait for it and read no
  // command meanwhile.
  Reply BeginMeanwhile(const std::string& command) {
    if (active_) return control_.Exchange(command);
    Reply reply = control_.Exchange(command, kLookAroundMs);
    if (!reply && !control_.ReplyDue()) return reply;  // it was not sent
    while (!reply && control_.IsOpen() && !ftp_.Cancelled() && data_.Peer() == Endpoint()) {
      if (data_.ReadableNow()) return control_.QuitAndClose(), Reply();  // it has failed
      reply = control_.ReadReply(kLookAroundMs);
    }
    return reply ? reply : control_.ReadReply();
  }

  // Most routers let no server call. So the first call of a connection must come soon, or the command is
  // given once more in passive mode.
  Reply BeginInDoubt(const std::string& command) {
    constexpr int kCallMs = 10'000, kCannotCall = 425;
    const std::string directory = ftp_.GetDirectory();
    const std::int64_t until = NowMs() + kCallMs;
    Reply reply = control_.Exchange(command, kLookAroundMs);
    if (!reply && !control_.ReplyDue()) return reply;
    const auto undecided = [&] { return !reply || reply.Preliminary(); };
    while (undecided() && NowMs() < until && control_.IsOpen() &&
           listener_.WaitReadable({stop_, kLookAroundMs}) == Net::TimedOut)
      if (Reply next = control_.ReadReply(0)) reply = std::move(next);
    if (ftp_.Cancelled() || !control_.IsOpen()) return {};
    if (listener_.ReadableNow()) return reply ? reply : control_.ReadReply();
    if (!undecided() && reply.code != kCannotCall) return reply;

    if (undecided()) control_.QuitAndClose();  // while it tries to call, it reads no command
    listener_.Close();
    session_.passive = ftp_.settings_.passive = true;
    const bool connected = control_.IsOpen() || ftp_.Connect() == ConnectResult::Connected;
    return connected && ftp_.BeInDirectory(directory) && Open() ? control_.Exchange(command) : Reply();
  }

  bool Accept() {
    if (!active_) return true;
    if (ThroughSocks()) return WaitForCall(data_) && SocksDialogue(data_, ftp_).ReadAnswer();
    while (WaitForCall(listener_) && listener_.Accept(data_, {stop_}) == Net::Done) {
      if (MayBeServer(data_.Peer().address)) return session_.portWorked = true;
      data_.Close();
    }
    return false;
  }

  // A server that cannot connect says so on the control connection.
  bool WaitForCall(const Socket& on) {
    for (std::int64_t silence = 0; !on.ReadableNow(); silence += kLookAroundMs) {
      if (!MoreMayCome(silence, true) || !control_.IsOpen()) return false;
      if (on.WaitReadable({stop_, kLookAroundMs}) == Net::Stopped) return false;
    }
    return true;
  }

  // Anybody can call an open port. Which address a server has behind a firewall is not known.
  bool MayBeServer(IpAddress caller) const {
    return ftp_.settings_.firewall.mode != FirewallMode::Direct || caller == session_.peer.address;
  }

  void LookForFinalReply(int waitMs) {
    for (Reply reply; !final_ && (reply = control_.ReadReply(waitMs));)
      if (!reply.Preliminary()) final_ = reply;
  }

  // `owed`: data must still come, so the user decides how long to wait for it.
  bool MoreMayCome(std::int64_t silence, bool owed) {
    LookForFinalReply(0);
    if (final_ && !final_.Positive()) return false;
    return silence < kSilenceMs || (owed && !final_ && control_.IsOpen() && ftp_.Job().WaitsOn(silence));
  }

  bool SendBlock(std::string_view rest, TransferMeter& meter) {
    for (std::int64_t silence = 0;;) {
      const std::size_t before = rest.size();
      const Net result = data_.WriteRest(rest, {stop_, kLookAroundMs});
      silence = rest.size() < before ? 0 : silence + kLookAroundMs;
      if (result == Net::Done) return true;
      // The server's reason belongs in the log.
      LookForFinalReply(result == Net::Broken ? kLookAroundMs : 0);
      if (result != Net::TimedOut || final_ || !control_.IsOpen()) return false;
      if (!ftp_.Job().WaitsOn(silence) || !meter.Advance(0)) return false;
    }
  }

  bool CheckText(std::string_view bytes) {
    if (!converts_ || warned_ || !IsBinaryBuf(bytes)) return true;
    warned_ = true;
    Say(LoadLangString(text::kBinarySentAsText));
    ftp_.Job().events.BinaryInTextMode();
    return !ftp_.Cancelled();
  }

  void Finish(int waitMs) {
    running_ = false;
    data_.Close();
    LookForFinalReply(waitMs);
  }

  TBrennFtp& ftp_;
  FtpControl& control_;
  TBrennFtp::Session& session_;
  const TransferMode mode_;
  const bool converts_, replaces_;
  const std::stop_token stop_;
  const std::unique_ptr<char[]> block_ = std::make_unique_for_overwrite<char[]>(TransferMeter::kLargestBlock);
  Socket data_, listener_;
  LineEnds lineEnds_;
  Reply final_;
  std::uint64_t moved_ = 0, fromWire_ = 0;
  std::string sought_;
  bool active_ = false, running_ = false, warned_ = false, found_ = false;
};

bool TBrennFtp::SetTransferType(TransferMode mode) {
  // A restart that no transfer has used would count for the next one.
  if (session_.restSent && !control_.Exchange("REST 0")) return false;
  session_.restSent = false;
  if (session_.type == mode) return true;
  session_.type.reset();
  if (control_.Exchange(mode == TransferMode::Text ? "TYPE A" : "TYPE I")) session_.type = mode;
  return session_.type.has_value();
}

// Some servers end a listing with success although it lacks entries, and say so only in words.
IoError TBrennFtp::List(std::string_view command, const std::function<bool(std::string_view bytes)>& take) {
  FtpTransfer transfer(*this, TransferMode::Text, FtpTransfer::Content::Listing);
  if (!transfer.Open()) return kListingBrokenOff;
  // Only from here on: the refusal of a PORT tells nothing of the listing. Nor does a call that has failed
  // (425), behind which the command is given once more.
  struct Watch {
    explicit Watch(FtpControl& control) : control(control) {
      control.onLine = [this](std::string_view line) {
        lacksEntries |= !line.starts_with("425") && TellsOfMissingEntries(line);
      };
    }
    ~Watch() { control.onLine = {}; }
    FtpControl& control;
    bool lacksEntries = false;
  } watch(control_);
  Reply reply = transfer.Begin(std::string(command));
  bool empty = true;
  if (reply.Preliminary() || reply.Positive()) {
    const auto sink = [&](std::string_view bytes) { return empty &= bytes.empty(), take(bytes); };
    if (transfer.Receive(0, 0, false, sink)) return watch.lacksEntries ? kListingRefused : kListingComplete;
    reply = transfer.FinalReply();
  }
  // 421, 425, 426 and 451 tell of the connection or the server, not of the directory.
  constexpr int kNoFiles = 450;
  return empty && (reply.Permanent() || reply.code == kNoFiles) ? kListingRefused : kListingBrokenOff;
}

bool TBrennFtp::RefusesDirectory() {
  FtpTransfer transfer(*this, TransferMode::Text, FtpTransfer::Content::Listing);
  if (!transfer.Open()) return true;
  const Reply reply = transfer.Begin("MLSD");
  if (!reply.Preliminary()) return !reply.Positive() && !reply.UnknownCommand();
  std::string facts;
  const auto take = [&](std::string_view bytes) { return (facts += bytes).size() <= kLargestListing; };
  if (!transfer.Receive(0, 0, false, take)) return true;
  return std::ranges::any_of(ListingLines(facts), [](std::string_view line) {
    const std::string type = LowerAscii(FactOf(line, "type"));
    return type != "cdir" && type != "pdir" && !IsDotDir(StrAfterLast(line, ' '));
  });
}

std::unordered_map<std::string, FileTime> TBrennFtp::TimesWritten() {
  return session_.tellsUtc ? EntriesByFacts() : std::unordered_map<std::string, FileTime>();
}

std::unordered_map<std::string, FileTime> TBrennFtp::EntriesByFacts() {
  std::unordered_map<std::string, FileTime> entries;
  std::string facts;
  const auto take = [&](std::string_view bytes) { return (facts += bytes).size() <= kLargestListing; };
  if (session_.namesMlsd) (void)List("MLSD", take);
  facts.resize(facts.rfind('\n') + 1);  // of a broken one, all but the last line is true
  for (const std::string_view line : ListingLines(facts)) {
    const std::size_t end = line.find("; ");
    const std::string type = LowerAscii(FactOf(line, "type"));
    if (end == line.npos || type == "cdir" || type == "pdir" || IsDotDir(line.substr(end + 2))) continue;
    entries[PathFromServer(line.substr(end + 2))] = FileTimeOfDigits(FactOf(line, "modify")).value_or(0);
  }
  return entries;
}

TransferResult TBrennFtp::GetFile(std::string_view remote, std::string_view local, std::uint64_t remoteSize,
                                  TransferMode mode, bool resume) {
  failedLocally_ = false;
  if (!ReadyCheck()) return Failure();
  mode = TransferTypeFor(mode, remote);
  DownloadFile file;
  DownloadBackup backup;
  if (resume && mode == TransferMode::Binary && file.OpenForResume(local)) return TransferResult::Failed;
  if (!file.IsOpen() && !backup.MoveAside(local)) return TransferResult::Failed;
  int message = 0;
  const TransferResult result = Retrieve(remote, local, file, KnownSize(remoteSize), mode, message);
  (void)file.Close();
  backup.Finish(result == TransferResult::Done);
  failedLocally_ = message == text::kErrorWritingDiskFull || message == text::kSourceAndTargetDiffer;
  if (message)
    ShowFtpError(message, message == text::kErrorWritingDiskFull);  // the next file will hardly fit
  return result;
}

TransferResult TBrennFtp::Retrieve(std::string_view remote, std::string_view local, DownloadFile& file,
                                   std::uint64_t listedSize, TransferMode mode, int& message) {
  using Fault = DownloadFile::Fault;
  const std::string url = UrlOf(remote);
  const std::uint64_t start = file.Offset();
  const HeldPath target =
      file.IsOpen() ? HeldPath() : HeldPath(local);  // the folder may be swapped meanwhile
  FtpTransfer transfer(*this, mode);
  if (!transfer.Open()) return Failure();
  if (start) {
    const Reply reply = Restart(start);
    if (!reply.WantsMore()) return reply ? TransferResult::NoResume : Failure();
  }
  ReportFileTransfer(remote, local);
  const Reply reply = transfer.Begin("RETR " + Argument(remote));
  if (!reply.Preliminary() && !reply.Positive()) {
    if (start && sizesReliable_ && listedSize && listedSize < file.SizeBefore())
      message = text::kSourceAndTargetDiffer;
    return reply.Class() == 4 && !message ? TransferResult::RefusedForNow : Failure();
  }

  // Not before: where the server's disk is this one, it would send the new, empty file.
  if (!file.IsOpen() && file.Create(target.Reach())) {
    transfer.Abort();
    return Failure();
  }

  // The reply is newer than the listing. After a restart some servers announce the rest, others the whole.
  const std::uint64_t announced = start ? 0 : ReplyByteCount(reply.line);
  const std::uint64_t size = announced ? announced : listedSize;
  const bool known = size && (announced || sizesReliable_), exact = mode == TransferMode::Binary && known;
  const std::int64_t since = NowMs();
  Fault fault = Fault::None;
  bool done = transfer.Receive(
      start, size, exact, [&](std::string_view bytes) { return (fault = file.Write(bytes)) == Fault::None; });
  transfer.Abort();
  // Where something on the way has cut the connection, it has ended like that of a whole file. Of links the
  // size is unknown.
  const std::uint64_t whole = start + transfer.FromWire();
  const bool doubtful = size ? known && whole < size : true;
  if (done && doubtful && CountsBytes()) {
    const auto there = announced ? std::nullopt : SizeOf(remote);
    // Smaller, it has been replaced meanwhile. As text it has other line ends there.
    const bool same = there == whole || (there < whole && mode == TransferMode::Text);
    done = there ? same : !size && Connected();
  }
  if (done) fault = file.Close();
  if (fault != Fault::None)
    message = fault == Fault::Different ? text::kSourceAndTargetDiffer : text::kErrorWritingDiskFull;
  if (!done && !message && Cancelled()) message = text::kDownloadAborted;
  if (!done || message) return Failure();
  Job().events.Percent(100);
  ReportCopied(url, local, NowMs() - since, transfer.Moved());
  return TransferResult::Done;
}

bool TBrennFtp::CanRetrieve(std::string_view remote, TransferMode mode) {
  FtpTransfer transfer(*this, mode);
  if (!transfer.Open()) return false;
  const Reply reply = transfer.Begin("RETR " + Argument(remote));
  return reply.Preliminary() || reply.Positive();
}

Reply TBrennFtp::Restart(std::uint64_t start) {
  session_.restSent = true;
  return control_.Exchange("REST " + std::to_string(start));
}

std::optional<std::string> TBrennFtp::ReadPiece(std::string_view remote, std::uint64_t from,
                                                std::size_t count) {
  std::string piece;
  if (count == 0) return piece;
  FtpTransfer transfer(*this, TransferMode::Binary);
  if (!transfer.Open() || (from && !Restart(from).WantsMore())) return std::nullopt;
  const Reply reply = transfer.Begin("RETR " + Argument(remote));
  if (!reply.Preliminary() && !reply.Positive()) return std::nullopt;
  const auto take = [&](std::string_view bytes) { return (piece += bytes).size() <= count; };
  (void)transfer.Receive(from, from + count, true, take);
  if (piece.size() < count) return std::nullopt;
  return piece.substr(0, count);
}

bool TBrennFtp::MayContinue(File& file, std::string_view remote, std::uint64_t size) {
  constexpr std::uint64_t kCompared = 64 << 10;
  const std::uint64_t start = size - std::min(size, kCompared);
  std::string here(size - start, '\0');
  std::size_t count = 0;
  if (file.ReadAt(start, here.data(), here.size(), count) || count < here.size()) return false;
  if (ReadPiece(remote, start, here.size()) != here) return false;
  if (size == file.Size()) return true;
  constexpr int kSendingMs = 1000;  // within which the file of somebody who is still sending it grows
  Sleep(kSendingMs, Job().progress.StopToken());
  return SizeOf(remote).value_or(size) == size;
}

std::optional<std::uint64_t> TBrennFtp::SizeOf(std::string_view remote) {
  if (!session_.sizeWorks || !SetTransferType(TransferMode::Binary)) return std::nullopt;
  const Reply reply = control_.Exchange("SIZE " + Argument(remote));
  const auto size = reply.Positive() ? ParseSizeReply(reply.line) : std::nullopt;
  if (constexpr int kNoSuchFile = 550; reply && !size && reply.code != kNoSuchFile)
    session_.sizeWorks = false;
  return size;
}

// How much the server has of the file; nothing when that cannot be told.
std::optional<std::uint64_t> TBrennFtp::UploadOffset(std::string_view remote, std::uint64_t listedSize) {
  // Where SIZE works, the file is gone, and then the listed size is wrong too.
  if (const auto size = SizeOf(remote); size || session_.sizeWorks) return size;
  if (!sizesReliable_) resumeUploadSupported_ = false;
  return listedSize && sizesReliable_ ? std::optional(listedSize) : std::nullopt;
}

TransferResult TBrennFtp::PutFile(std::string_view local, std::string_view remote, TransferMode mode,
                                  bool resume, std::uint64_t remoteSize) {
  File file;
  lastUpload_ = Sent::Nothing;
  bytesSent_ = 0;
  Entry before;
  if (!ReadyCheck() || file.Open(local, Access::Read) || file.Stat(before)) return Failure();
  mode = TransferTypeFor(mode, remote);
  resume &= mode == TransferMode::Binary;
  const std::uint64_t size = file.Size();
  const auto start = resume ? UploadOffset(remote, KnownSize(remoteSize)) : 0;
  if (!start) return Failure();
  if (*start > size) return ShowFtpError(text::kSourceAndTargetDiffer), TransferResult::Failed;
  if (*start && !MayContinue(file, remote, *start))
    return Connected() && !Cancelled() ? TransferResult::NoResume : Failure();
  if (resume && *start == size) return TransferResult::Done;

  const std::string url = UrlOf(remote);
  InvalidateCachedListing(RemoteDirOf(remote));
  const bool replaces = !resume && remoteSize != 0;
  FtpTransfer transfer(*this, mode,
                       replaces ? FtpTransfer::Content::Replacement : FtpTransfer::Content::File);
  if (!resume && !replaces) transfer.LookFor(remote);
  if (!transfer.MaySend(file)) return ShowFtpError(text::kUploadAborted), Failure();
  if (!transfer.Open()) return Failure();
  if (transfer.Found()) return TransferResult::NameTaken;
  ReportFileTransfer(local, remote);
  const Reply begun = transfer.Begin((resume ? "APPE " : "STOR ") + Argument(remote));
  if (!begun || begun.Preliminary()) lastUpload_ = Sent::Part;  // without a reply it may have been emptied
  if (!begun.Preliminary()) return Failure();
  const std::int64_t since = NowMs();
  const bool sent = transfer.Send(file, *start);
  bytesSent_ = *start + transfer.Moved();
  if (!sent) {
    transfer.Abort();
    if (Cancelled()) ShowFtpError(text::kUploadAborted);
    return Failure();
  }
  const std::uint64_t whole = *start + transfer.LeastStored();
  // The server may have its files here, and have written into this one.
  const bool shrank = *start + transfer.Moved() < size, exact = mode == TransferMode::Binary;
  const bool looks = CountsBytes() && (whole > kSmallUpload || !exact);
  const std::uint64_t there = looks ? SizeOf(remote).value_or(whole) : whole;
  const bool mixed = exact && there > whole;  // with what another program has sent meanwhile
  if (there < whole || mixed) ReportOtherSize(remote);
  if (shrank || there < whole || mixed) return Failure();
  lastUpload_ = Sent::Whole;
  // Else it would look newer there than here.
  if (UploadsKeepDates())
    control_.SendAhead(SettingDate(remote, before.modified),
                       SettingDate(RemotePathOf(remote), before.modified));
  Job().events.Percent(100);
  ReportCopied(local, url, NowMs() - since, transfer.Moved());
  return TransferResult::Done;
}

void TBrennFtp::ReportOtherSize(std::string_view name) {
  ReportStatus("The server has another size than was sent: " + DisplayName(UrlOf(name)), StatusKind::Error);
}

std::vector<std::string> TBrennFtp::CutShort(const SentFiles& sent, std::size_t entries) {
  constexpr std::size_t kAskedSingly = 4, kLinesForOneReply = 100;
  std::vector<std::string> names;
  if (!CountsBytes()) return names;
  std::unordered_map<std::string, std::uint64_t> listed;
  if (sent.size() > std::max(kAskedSingly, entries / kLinesForOneReply))
    for (const ListEntry& entry : LookOnceMore(entries))
      if (!entry.IsLink()) listed[entry.name] = entry.size;
  for (const auto& [name, size] : sent) {
    const auto known = listed.find(name);
    if ((known != listed.end() ? known->second : SizeOf(name).value_or(size)) >= size) continue;
    ReportOtherSize(name);
    names.push_back(name);
  }
  return names;
}

}  // namespace remote
