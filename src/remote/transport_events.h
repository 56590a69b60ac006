// How a transport reaches whoever uses it: status lines, progress, questions, cancel and pause.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "platform/socket.h"
#include "remote/remote_names.h"

namespace remote {

enum class StatusKind {
  Session = 1,  // a connection begins
  Offline = 2,  // it has ended
  Traffic = 3,  // commands, replies, progress
  Copied = 4,
  Error = 6,  // also what would be a box, when unattended
  Deleted = 7,
};

enum class RequestKind {
  UserName = 0,
  Password = 1,
  Account = 2,
  Overwrite = 3,
  CannotCreate = 4,        // asks for another name
  OverwriteOtherCase = 5,  // the name exists in other capitals
  ResumeAborted = 6,       // a single download whose file exists: no answer skips it
  FirewallPassword = 7,
  OverwriteOrResume = 8,
  FirewallUserName = 9,
  TargetPath = 10,
  Url = 11,
  OverwriteOlder = 12,  // after "Resume": another version has come to the source since
};

// What becomes of one file whose target was asked about.
enum class Choice {
  Go,      // replace the target, or take the name that was typed
  Resume,  // go on behind what is there
  Skip,
  Cancel,  // the whole operation
};
inline bool GoesOn(Choice choice) {
  return choice == Choice::Go || choice == Choice::Resume;
}

// The answers that count for the rest of an operation. Without any, each file is asked about.
struct TransferFlags {
  bool skipAll = false, overwriteAll = false;
  bool skipOtherCase = false;             // new files whose names differ only in case from what is there
  bool resumeAll = false;                 // what is no beginning of its source is asked about all the same
  bool skipUnwritable = false;            // files that the local folder does not take
  bool deleteAll = false;                 // folders that are not empty are deleted without a question
  std::vector<std::string> backups = {};  // old files that stay beside a part; no answer covers them
  bool ReplaceAll() const { return overwriteAll || resumeAll; }
  bool operator==(const TransferFlags&) const = default;
};

// How long work that nobody watches waits for a silent server: five minutes in all, and anew after each
// progress. The last minute is kept for another try.
struct Patience {
  static constexpr std::int64_t kAllMs = 5 * 60'000, kLastMs = 60'000;
  std::int64_t leftMs = kAllMs;

  int NextMs() const { return static_cast<int>(leftMs > kLastMs ? leftMs - kLastMs : leftMs); }
  void Lose(std::int64_t silenceMs) { leftMs = std::max<std::int64_t>(0, leftMs - silenceMs); }
  void RenewSince(const Patience& before) { leftMs += kAllMs - before.leftMs; }
};

// Of the file that is asked about, and of the one that would replace it. Unknown: the question says nothing.
struct Versions {
  ListedFile there = {}, coming = {};
};

// Called in the thread that uses the transport.
class TransportEvents {
 public:
  Patience patience;
  Versions versions;               // while it is asked about a target
  bool offersToReconnect = false;  // whoever runs this job, when the connection is lost behind it
  virtual ~TransportEvents() = default;
  virtual void Status(const std::string& line, StatusKind kind) = 0;  // UTF-8, never with a password
  virtual void Percent(int ofFile) = 0;
  virtual void Names(const std::string& source, const std::string& target) = 0;
  // Asks for a text, or what to do with the target that `text` names, perhaps by a new one. It changes only
  // when the work goes on.
  virtual Choice Request(RequestKind kind, TransferFlags& flags, std::string& text) = 0;
  // The same for a piece of the login that `server` wants.
  virtual bool RequestLogin(RequestKind kind, const std::string& /*server*/, std::string& text) {
    TransferFlags none;
    return Request(kind, none, text) == Choice::Go;
  }
  // Once for a file that goes as text and is none, after the warning line. Cancel the job to end it.
  virtual void BinaryInTextMode() {}
};

// What a transport is handed for one operation. No transport takes a cancel back.
struct TransportJob {
  Progress& progress;  // for cancel and pause only
  OperationHost& host;
  TransportEvents& events;
  bool unattended = false;  // no box and no question about a login; errors become status lines
  const std::atomic<std::int64_t>* speedLimit = nullptr;  // bytes per second, read for each block; 0: none
  bool mayBeAlone = false;  // it asks for a login, but nobody may be there to end a silence

  // Of silence until the connection counts as cut. A person who watches decides that himself.
  int PatienceMs() const { return unattended || mayBeAlone ? events.patience.NextMs() : NetWait::kForever; }
  bool WaitsOn(std::int64_t silenceMs) const {
    const bool waits = PatienceMs() == NetWait::kForever || silenceMs < PatienceMs();
    if (!waits) events.patience.Lose(silenceMs);
    return waits;
  }

  bool Cancelled() const { return progress.StopToken().stop_requested(); }
  std::int64_t SpeedLimit() const { return speedLimit ? speedLimit->load() : 0; }
};

}  // namespace remote
