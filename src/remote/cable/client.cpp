#include "remote/cable/client.h"

#include <algorithm>
#include <utility>

#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/transfer_meter.h"

namespace remote::cable {
namespace {

constexpr int kLeastAttempts = 21, kLongestRetryWait = 3;  // seconds
constexpr int kRequestAttempts = 3, kBetweenRequestsMs = 500;
constexpr std::uint64_t kSmallestResumed = 8192;

bool StartsWithDrive(std::string_view path) {
  const std::string first = NameToHost(path.substr(0, path.find('/')));
  return first.size() == 2 && first[1] == ':';
}

// Percent and progress lines of one file. It knows no pause and no speed limit: the peer would not wait.
class Gauge {
 public:
  Gauge(const TProtoFtp& transport, Link& link, Direction direction, std::uint64_t start, std::uint64_t size)
      : job_{unpaused_, transport.Job().host, transport.Job().events},
        meter_(job_, direction, start, size,
               [&transport](const std::string& line) { transport.ReportStatus(line, StatusKind::Traffic); }) {
    transport.ReportStatus(LoadLangString(static_cast<int>(direction)), StatusKind::Traffic);
    link.OnBlock = [this](std::size_t bytes) { (void)meter_.Advance(bytes); };
  }

 private:
  Progress unpaused_;
  TransportJob job_;
  TransferMeter meter_;
};

std::optional<std::string> ReplyAfterWaits(Link& link) {
  for (;;)
    if (std::optional<std::string> reply = link.ReceiveText(); reply != "WAIT") return reply;
}

bool Request(Link& link, const std::string& command, const std::stop_token& stop) {
  for (int attempt = 1;; ++attempt) {
    const BlockResult result = link.SendText(command);
    if (result != BlockResult::TimeOut || attempt == kRequestAttempts || !Sleep(kBetweenRequestsMs, stop))
      return result == BlockResult::Done;
  }
}

// The replies to "GET ", up to "SIZE ".
std::optional<FileFacts> ReceiveFacts(Link& link) {
  FileFacts facts;
  for (;;) {
    const std::optional<std::string> reply = link.ReceiveText();
    if (!reply || reply->starts_with("FILE ERROR ")) return std::nullopt;
    const std::int64_t number = WholeNumber<std::int64_t>(StrAfterLast(*reply, ' ')).value_or(-1);
    if (reply->starts_with("TIME ")) facts.time = number;
    if (reply->starts_with("ATTR ")) facts.attributes = number;
    if (reply->starts_with("REST ")) facts.offset = static_cast<std::uint64_t>(number);
    if (!reply->starts_with("SIZE ")) continue;
    facts.size = number;
    return number < 0 ? std::nullopt : std::optional(facts);
  }
}

// Where the server's part lets an upload begin.
std::optional<std::uint64_t> AskForOffset(Link& link) {
  constexpr std::string_view kOffer = "REST=";
  const std::optional<std::string> reply = link.Say("REST ?") ? ReplyAfterWaits(link) : std::nullopt;
  if (!reply) return std::nullopt;
  const std::int64_t offset =
      reply->starts_with(kOffer) ? WholeNumber<std::int64_t>(reply->substr(kOffer.size())).value_or(-1) : 0;
  return offset < 0 ? std::nullopt : std::optional<std::uint64_t>(offset);
}

}  // namespace

TLptTrans::TLptTrans(ConnectionSettings settings) : TProtoFtp(std::move(settings)) {
  resumeUploadSupported_ = true;
}

Reporter TLptTrans::Reports() const {
  return [this](const std::string& line, StatusKind kind) { ReportStatus(line, kind); };
}

// The connection

std::unique_ptr<LptPort> TLptTrans::OpenOwnPort() {
  std::string refusal;
  return OpenPort(settings_.hostname, Job().progress.StopToken(), Reports(), refusal);
}

bool TLptTrans::Greet(LptPort& port) {
  const int wait = std::clamp(settings_.waitDelay, 0, kLongestRetryWait);
  Link link(port, Job(), Reports());
  for (int left = std::max(kLeastAttempts - 1, settings_.connectRetries); !Cancelled(); --left) {
    ReportStatus("Trying to connect...", StatusKind::Traffic);
    if (link.Line().SendAttention() && link.Say("CONNECT") &&
        link.ReceiveText().value_or("").starts_with("OK"))
      return true;
    if (left == 0 || Cancelled()) break;
    ReportStatus("Retry: Wait " + std::to_string(wait) + " sec", StatusKind::Traffic);
    Sleep(wait * 1000, Job().progress.StopToken());
  }
  return false;
}

ConnectResult TLptTrans::Connect() {
  if (Connected()) return ConnectResult::AlreadyConnected;
  for (const std::string& line :
       {std::string("----------"), std::string("Connect to: LPT port"), "Port=" + settings_.hostname})
    ReportStatus(line, StatusKind::Session);
  ReportStatus("startdir=" + DisplayName(directory_), StatusKind::Traffic);
  std::unique_ptr<LptPort> port = OpenOwnPort();
  if (!port || !Greet(*port)) return Cancelled() ? ConnectResult::Aborted : ConnectResult::Failed;
  port_ = std::move(port);
  ReportStatus("Connection OK!", StatusKind::Session);
  ClearListingCache();
  if (const std::string start = std::exchange(directory_, "/"); !start.empty()) SetDirectory(start);
  ReportStatus("Connect ok!", StatusKind::Session);
  return ConnectResult::Connected;
}

DisconnectResult TLptTrans::Disconnect() {
  return std::exchange(port_, nullptr) ? DisconnectResult::Done : DisconnectResult::NotConnected;
}

bool TLptTrans::SendCommand(std::string_view) {
  ReportStatus("NOT SUPPORTED!", StatusKind::Traffic);
  return false;
}

// Paths

// From the root, and spelt as listings spell it.
std::string TLptTrans::PathOf(std::string_view name) {
  std::string path = PathFromServer(PathToServer(RemotePathOf(ReplaceChar(name, '\\', "/"))));
  if (StartsWithDrive(path.substr(1))) path.replace(1, 1, Upper(path.substr(1, 1)));
  return path;
}

// A path that was cut would name another entry.
std::optional<std::string> TLptTrans::CommandFor(std::string_view verb, std::string_view path) const {
  path.remove_prefix(1);
  const std::string_view drive = path.substr(0, path.find('/'));
  std::string command = std::string(verb) +
                        (StartsWithDrive(drive) ? NameToHost(drive) : std::string(drive)) +
                        std::string(path.substr(drive.size()));
  if (command.size() <= kLongestText) return command;
  ReportStatus(
      "Path too long for the cable (error " + std::to_string(io::kNameTooLong) + "): " + DisplayName(path),
      StatusKind::Error);
  return std::nullopt;
}

bool TLptTrans::SetDirectory(std::string_view directory) {
  const std::string typed = ReplaceChar(directory, '\\', "/");
  return EnterDirectory(StartsWithDrive(typed) ? "/" + typed : typed);
}

// The server has no current directory: one exists when it can be listed, or holds the current one.
bool TLptTrans::EnterDirectory(std::string_view listedName) {
  if (!ReadyCheck()) return false;
  const std::string before = std::exchange(directory_, PathOf(listedName));
  if (LiesBelow(before, directory_)) return true;
  IoError end = 0;
  if (!CachedOrFetchedListing(end)->empty() || end == kListingComplete) return true;
  directory_ = before;
  return false;
}

// Listings

bool TLptTrans::List(std::string_view pathWithMask, std::string& raw) {
  constexpr std::string_view kSize = "SIZE ";
  const std::optional<std::string> command = CommandFor("LIST ", pathWithMask);
  Link link = NewLink();
  const std::optional<std::string> reply =
      command && link.Say(*command) ? ReplyAfterWaits(link) : std::nullopt;
  if (!reply || !reply->starts_with(kSize)) return false;
  const std::int64_t size = WholeNumber<std::int64_t>(reply->substr(kSize.size())).value_or(-1);
  if (size >= 0 && static_cast<std::uint64_t>(size) <= kLargestListing) return link.ReceiveListing(size, raw);
  link.RefuseContents({.size = size});
  return false;
}

// An error reply may also mean that the listing broke off on the server, so none counts as a refusal.
IoError TLptTrans::FetchListing(std::string& raw) {
  if (std::vector<ListEntry> entries; List(AddSlash(directory_), raw))
    return ParseListingLines(raw, entries) ? kListingComplete : kListingBrokenOff;
  raw.clear();
  return kListingBrokenOff;
}

// Names come in the program's spelling; the base class expects the host's bytes and spells them again.
void TLptTrans::ParseListing(std::string_view raw, std::vector<ListEntry>& entries) {
  ParseListingLines(raw, entries);
  for (ListEntry& entry : entries) entry.name = NameToHost(entry.name);
}

// Changes

// Also after a failure: the reply may be what was lost.
void TLptTrans::ForgetListingsOf(const std::string& path) {
  InvalidateCachedListing(RemoteDirOf(path));
  InvalidateCachedTree(path);
}

bool TLptTrans::CanRemove(std::string_view name) {
  return RemoteDirOf(PathOf(name)) != "/";
}

bool TLptTrans::Change(std::string_view verb, std::string_view name) {
  if (!ReadyCheck()) return false;
  const std::string path = PathOf(name);
  const std::optional<std::string> command = CommandFor(verb, path);
  Link link = NewLink();
  const bool done = command && link.Say(*command) && link.ReceiveText() == "OK";
  ForgetListingsOf(path);
  return done;
}

bool TLptTrans::RenameFile(std::string_view from, std::string_view to) {
  if (!ReadyCheck()) return false;
  const std::string source = PathOf(from);
  const std::optional<std::string> command = CommandFor("RNFR ", source);
  const bool done = command && NewLink().Say(*command) && Change("RNTO ", to);
  ForgetListingsOf(source);
  return done;
}

// Transfers

TransferResult TLptTrans::Ended(Outcome outcome, const Link& link, bool resumed) {
  failedLocally_ = outcome == Outcome::Different || outcome == Outcome::FileError;
  canResume_ = outcome == Outcome::Broken && !Cancelled() && (resumed || link.Moved() >= kSmallestResumed);
  if (outcome == Outcome::Different) ShowFtpError(text::kSourceAndTargetDiffer);
  if (outcome != Outcome::Done) return Failure();
  Job().events.Percent(100);
  return TransferResult::Done;
}

TransferResult TLptTrans::GetFile(std::string_view remote, std::string_view local, std::uint64_t,
                                  TransferMode, bool resume) {
  canResume_ = failedLocally_ = false;
  const std::optional<std::string> command = ReadyCheck() ? CommandFor("GET ", PathOf(remote)) : std::nullopt;
  Entry part;
  if (!command || (resume && Stat(local, part))) return Failure();
  ReportFileTransfer(remote, local);
  const std::uint64_t offset = part.size < kSmallestResumed ? 0 : ResumeOffset(part.size);
  const std::int64_t since = NowMs();

  Link link = NewLink();
  const bool asked = (offset == 0 || link.Say("REST " + std::to_string(offset))) &&
                     Request(link, *command, Job().progress.StopToken());
  const std::optional<FileFacts> facts = asked ? ReceiveFacts(link) : std::nullopt;
  if (!facts) return Ended(Outcome::Broken, link, offset > 0);
  const auto size = static_cast<std::uint64_t>(facts->size);
  if (part.size > size || facts->offset != offset) {
    link.RefuseContents(*facts);
    return Ended(part.size > size ? Outcome::Different : Outcome::Refused, link, false);
  }
  const Gauge gauge(*this, link, Direction::Download, offset, size);
  const Outcome outcome = link.ReceiveFile(local, *facts);
  if (outcome == Outcome::Done) ReportCopied(remote, local, NowMs() - since, link.Moved());
  return Ended(outcome, link, offset > 0);
}

// A plain name serves as a mask, which spares the line the other files.
bool TLptTrans::ExistsEmpty(const std::string& path) {
  const std::string_view name = NameOf(path);
  const auto plain = [](char c) {
    return IsDigit(c) || (c >= 'a' && c <= 'z') || c == '.' || c == '_' || c == '-';
  };
  const bool asMask = std::ranges::all_of(LowerAscii(name), plain) && path.size() < kLongestText - 10;
  std::string raw;
  std::vector<ListEntry> entries;
  if (List(asMask ? std::string_view(path) : FolderOf(path), raw)) ParseListingLines(raw, entries);
  return std::ranges::any_of(entries, [&](const ListEntry& entry) {
    return entry.name == name && entry.size == 0 && !entry.IsFolder();
  });
}

TransferResult TLptTrans::PutFile(std::string_view local, std::string_view remote, TransferMode, bool resume,
                                  std::uint64_t) {
  canResume_ = failedLocally_ = false;
  if (!ReadyCheck()) return Failure();
  ReportFileTransfer(local, remote);
  const std::string path = PathOf(remote);
  const std::optional<std::string> command = CommandFor("PUT ", path);
  File file;
  Entry entry;
  if (!command || file.Open(local, Access::Read) || file.Stat(entry)) return Failure();
  const std::int64_t since = NowMs();

  Link link = NewLink();
  if (!link.Say(*command)) return Ended(Outcome::Broken, link, resume);
  const std::optional<std::uint64_t> offset = resume ? AskForOffset(link) : 0;
  if (!offset) return Ended(Outcome::Broken, link, resume);
  if (*offset > 0 && *offset >= entry.size) return Ended(Outcome::Different, link, resume);
  const Gauge gauge(*this, link, Direction::Upload, *offset, entry.size);
  Outcome outcome = link.SendFile(file, entry, *offset);
  InvalidateCachedListing(RemoteDirOf(path));
  // An empty file has no block that the server could refuse.
  if (outcome == Outcome::Done && entry.size == 0 && !ExistsEmpty(path)) outcome = Outcome::Refused;
  if (outcome == Outcome::Refused) ReportStatus("The server cannot write the file.", StatusKind::Error);
  if (outcome == Outcome::Done) ReportCopied(local, remote, NowMs() - since, link.Moved());
  return Ended(outcome, link, resume);
}

}  // namespace remote::cable
