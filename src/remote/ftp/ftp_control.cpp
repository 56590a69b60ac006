#include "remote/ftp/ftp_control.h"

#include <algorithm>
#include <utility>

#include "foundation/text/dos_time.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/clock.h"

namespace remote {
namespace {

constexpr int kLastWordsMs = 200;  // for what is sent after a cancel
constexpr char kTelnetOrder = '\xFF';

std::string ForLog(std::string_view command) {
  const std::string_view words = Trimmed(command);
  if (StartsWithNoCase(words, "PASS")) return "PASS ***********";
  if (StartsWithNoCase(words, "ACCT ")) return "ACCT ***********";
  return std::string(command.substr(command.starts_with('\xF2')));
}

}  // namespace

void FtpControl::Open(Socket socket) {
  Close();
  socket_ = std::move(socket);
  socket_.ForDialogue();
  due_ = 1;
}

void FtpControl::Close() {
  socket_.Close();
  reader_ = {};
  due_ = 0;
  ahead_.clear();
  afterAbort_ = AfterAbort::Certain;
  speaksTelnet_.reset();
}

void FtpControl::GoOffline() {
  if (due_ > 0 && !ahead_.empty()) lostAhead_ = aheadElsewhere_;  // it waits until a login succeeds
  Close();
  owner_.ReportStatus("OFFLINE", StatusKind::Offline);
}

void FtpControl::QuitAndClose() {
  if (!IsOpen()) return;
  owner_.ReportStatus("QUIT", StatusKind::Traffic);
  (void)socket_.Write("QUIT\r\n", {.ms = kLastWordsMs});
  Close();
}

bool FtpControl::Send(std::string_view command, const NetWait& wait) {
  if (!IsOpen() || wait.stop.stop_requested()) return false;
  owner_.ReportStatus(ForLog(command), StatusKind::Traffic);
  lastActivity_ = NowMs();
  const std::string line = std::string(command) + "\r\n";
  std::string_view rest = line;
  const Net result = socket_.WriteRest(rest, wait);
  // Half a command cannot be taken back.
  if (result != Net::Done && (result != Net::Stopped || rest.size() < line.size())) GoOffline();
  return result == Net::Done;
}

Reply FtpControl::ReadReply(int waitMs) {
  if (waitMs < 0 && !ReplyDue()) return {};  // the command was not sent
  const auto seen = [this](std::string_view line) {
    if (logsLines_) owner_.ReportStatus(line, StatusKind::Traffic);
    if (onLine) onLine(line);
  };
  const std::stop_token stop = owner_.Job().progress.StopToken();
  const std::int64_t end = NowMs() + waitMs;
  const int patience = waitMs < 0 ? owner_.Job().PatienceMs() : 0;  // starts anew with each byte
  while (IsOpen()) {
    if (Reply reply = reader_.Next(seen)) {
      if (!reply.Preliminary() && due_ > 0) --due_;
      return reply;
    }
    const std::int64_t left = end - NowMs();
    if (waitMs > 0 && left < 0) break;
    char block[4096];
    std::size_t count = 0;
    const NetWait wait{stop, waitMs > 0 ? static_cast<int>(left) : patience};
    const Net result = reader_.Overflown() ? Net::Broken : socket_.Read(block, sizeof block, count, wait);
    if (result == Net::Stopped || (result == Net::TimedOut && waitMs >= 0)) break;
    if (result == Net::TimedOut) owner_.Job().events.patience.Lose(patience);
    if (result != Net::Done) GoOffline();
    lastActivity_ = NowMs();
    reader_.Add({block, count});
  }
  return {};
}

bool FtpControl::CatchUp() {
  const std::int64_t end = NowMs() + kReplyLimitMs;
  if (afterAbort_ == AfterAbort::AbortSent) {
    if (!Send("NOOP", {owner_.Job().progress.StopToken(), kReplyLimitMs})) return false;
    afterAbort_ = AfterAbort::NoopSent;
  }
  while (IsOpen() && !owner_.Cancelled()) {
    const std::int64_t left = end - NowMs();
    const int dueBefore = due_;
    const bool due = ReplyDue();
    if (left <= 0) GoOffline();
    const Reply reply = ReadReply(due ? static_cast<int>(left) : 0);
    if (!reply && !due) break;
    if (afterAbort_ == AfterAbort::NoopSent &&
        reply.code == kCommandOk) {  // that of NOOP, which is not counted
      afterAbort_ = AfterAbort::Certain;
      due_ = dueBefore;
    }
  }
  return IsOpen() && !owner_.Cancelled();
}

// For a server that speaks Telnet, FF begins an order: it takes that byte and the next one out of a name, and
// acts on another file, unless FF is sent twice. Other servers would take both for the name. To tell them
// apart it is sent an order within a command that names no file: others may have made one of any name. The
// order stands in the argument, since pure-ftpd does not answer a command whose word holds other bytes than
// letters. False: no reply has come.
bool FtpControl::LearnTelnet() {
  speaksTelnet_ = false;  // for these commands
  const Reply withOrder = Exchange("MODE \xFF\xF2S");
  const Reply last = withOrder && !withOrder.Positive() ? Exchange("MODE S") : withOrder;
  speaksTelnet_.reset();
  if (last) speaksTelnet_ = withOrder.Positive() || !last.Positive();
  return speaksTelnet_.has_value();
}

std::optional<std::string> FtpControl::LineOf(std::string_view command) {
  if (!FitsInOneLine(command)) {
    owner_.ReportStatus("Not sent: a command must not hold a line break.", StatusKind::Error);
    return std::nullopt;
  }
  const bool holdsOrder = command.find(kTelnetOrder) != command.npos;
  if (holdsOrder && !speaksTelnet_ && !LearnTelnet()) return std::nullopt;
  return holdsOrder && *speaksTelnet_ ? ReplaceChar(command, kTelnetOrder, "\xFF\xFF") : std::string(command);
}

// What was sent ahead may still be without its reply; nobody waits for that first.
bool FtpControl::SendAll(std::string_view line, int replies, int waitMs) {
  const bool waits = !ahead_.empty() && due_ > 0;
  if (waits ? owner_.Cancelled() : !CatchUp()) return false;
  if (!Send(line, {owner_.Job().progress.StopToken(), waitMs})) return false;
  due_ = replies + waits;
  if (!waits) ahead_.clear();
  if (!waits) return true;
  const auto seen = std::exchange(onLine, {});
  const Reply reply = ReadReply();
  onLine = seen;
  constexpr int kNotUnderstood = 500, kNotImplemented = 502;  // 501 can be about this name alone
  unknownAhead_ |= reply.code == kNotUnderstood || reply.code == kNotImplemented;
  if (reply && !reply.Positive()) refusedAhead_.insert(ahead_);
  ahead_.clear();
  return static_cast<bool>(reply);
}

void FtpControl::SendAhead(std::string_view command, std::string elsewhere) {
  const std::optional<std::string> line = LineOf(command);
  if (!line) return;
  aheadAt_ = FileTimeNow();
  if (!CatchUp() || !Send(*line, {owner_.Job().progress.StopToken()})) {
    lostAhead_ = std::move(elsewhere);
    return;
  }
  due_ = 1;
  ahead_ = *line;
  aheadElsewhere_ = std::move(elsewhere);
}

void FtpControl::RepeatLost() {
  const std::string line = std::exchange(lostAhead_, {});
  if (!line.empty() && !WrittenSince(line)) SendAhead(line, "");  // only once
}

// Whether others may have written to the entry since that command. Its name is behind the first parameter.
bool FtpControl::WrittenSince(const std::string& line) {
  constexpr FileTime kStillTrue = 30'000'000'000;
  if (FileTimeNow() - aheadAt_ < kStillTrue) return false;
  constexpr std::size_t kCode = 4, kDigits = 14;
  const Reply reply = Exchange("MDTM " + line.substr(line.find(' ', line.find(' ') + 1) + 1));
  const auto written = reply.Positive() && reply.line.size() >= kCode + kDigits
                           ? FileTimeOfDigits(reply.line.substr(kCode, kDigits))
                           : std::nullopt;
  return !written || *written > aheadAt_ + kStillTrue;
}

Reply FtpControl::Exchange(std::string_view command, int waitMs) {
  const std::optional<std::string> line = LineOf(command);
  return line && SendAll(*line, 1, waitMs) ? ReadReply(waitMs) : Reply();
}

Reply FtpControl::ExchangeAhead(std::string_view first, std::string_view second) {
  const std::optional<std::string> line = LineOf(first), next = LineOf(second);
  return line && next && SendAll(*line + "\r\n" + *next, 2) ? ReadReply() : Reply();
}

Reply FtpControl::Exchange(std::string_view command, std::string& lines) {
  onLine = [&](std::string_view line) { (lines += line) += '\n'; };
  logsLines_ = false;
  Reply reply = Exchange(command);
  logsLines_ = true;
  onLine = {};
  owner_.ReportStatus(reply.line, StatusKind::Traffic);
  return reply;
}

void FtpControl::AbortTransfer() {
  if (!IsOpen() || !due_) return;
  // Telnet's "interrupt" and "synch", for servers that read no command during a transfer.
  (void)socket_.WriteUrgent("\xFF\xF4\xFF");
  const bool sent = Send(
      "\xF2"
      "ABOR",
      {.ms = kLastWordsMs});
  afterAbort_ = sent ? AfterAbort::AbortSent : AfterAbort::Certain;
}

}  // namespace remote
