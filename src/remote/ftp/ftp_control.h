// The control connection of FTP. It counts the replies that are due, so that none answers another command:
//
//   if (control.Exchange("RETR a").Preliminary()) { ...; Reply last = control.ReadReply(); }
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "platform/socket.h"
#include "remote/ftp/reply_reader.h"
#include "remote/transport.h"

namespace remote {

// A call gives no reply after a cancel, a time-out and a loss of the connection; only the last closes it.
class FtpControl {
 public:
  static constexpr int kReplyLimitMs = 15'000;  // for a reply that should have come long ago
  explicit FtpControl(const TProtoFtp& owner) : owner_(owner) {}

  void Open(Socket socket);  // the greeting is due
  bool IsOpen() const { return socket_.IsOpen(); }
  void Close();
  void QuitAndClose();  // without waiting
  Socket& Connection() { return socket_; }

  // Reads what is still due to earlier commands, and what has come unasked. True: a command may follow.
  bool CatchUp();
  Reply Exchange(std::string_view command, int waitMs = NetWait::kForever);
  // Sends both at once and returns the first reply. The next ReadReply gives that to `second`, which so takes
  // hardly any time of its own.
  Reply ExchangeAhead(std::string_view first, std::string_view second);
  // Nobody waits for the reply, not even the next command. `elsewhere` says the same in any directory.
  void SendAhead(std::string_view command, std::string elsewhere);
  void RepeatLost();  // after a new login, what went down with the last connection just now
  bool KnowsThose() const { return !unknownAhead_; }
  bool HasRefused(const std::string& line) const { return refusedAhead_.contains(line); }
  // For a reply of many `lines`. Only the last one goes into the log.
  Reply Exchange(std::string_view command, std::string& lines);
  Reply ReadReply(int waitMs = NetWait::kForever);
  bool ReplyDue() const { return due_ > 0 || afterAbort_ != AfterAbort::Certain; }
  void AbortTransfer();  // does not wait, and works after a cancel
  std::int64_t LastActivity() const { return lastActivity_; }

  std::function<void(std::string_view line)> onLine;  // sees every line of the replies

 private:
  bool Send(std::string_view command, const NetWait& wait);
  bool SendAll(std::string_view line, int replies, int waitMs = NetWait::kForever);
  bool LearnTelnet();
  std::optional<std::string> LineOf(std::string_view command);  // nothing: it cannot be sent
  void GoOffline();
  const TProtoFtp& owner_;
  Socket socket_;
  ReplyReader reader_;
  int due_ = 0;                         // final replies that have not come yet
  std::string ahead_, aheadElsewhere_;  // of SendAhead
  bool unknownAhead_ = false;
  std::set<std::string> refusedAhead_;
  bool WrittenSince(const std::string& line);
  std::string lostAhead_;
  FileTime aheadAt_ = 0;
  bool logsLines_ = true;
  // Servers answer ABOR with no, one or two replies. That to a NOOP behind it tells that there are no more.
  enum class AfterAbort { Certain, AbortSent, NoopSent } afterAbort_ = AfterAbort::Certain;
  std::optional<bool> speaksTelnet_;  // nothing: not yet known (LearnTelnet)
  std::int64_t lastActivity_ = 0;
};

}  // namespace remote
