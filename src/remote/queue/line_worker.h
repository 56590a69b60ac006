// Carries out the queue's entries one at a time, and keeps what lasts from one to the next: the connection,
// the directives, the answers "for all".
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "fileops/job/operation.h"
#include "remote/connections/left_out.h"
#include "remote/connections/remote_folder.h"
#include "remote/queue/queue_entry.h"

namespace remote {

// What holds for lines that do not say otherwise.
struct QueueDefaults {
  CopyDestination local;  // for sources and targets without a full path
  int firewall = 0;
  TreeTransferOptions options = {};
  std::string firstServer =
      {};                   // an ftp URL of a folder, for plain names before any other line has connected
  bool unattended = false;  // what would need an answer fails, and failures are only counted
};

class LineWorker {
 public:
  LineWorker(QueueDefaults defaults, OperationHost& host, std::shared_ptr<Progress> progress);

  // `alone`: it is the only line of its round.
  CopyResult Work(const QueueEntry& entry, bool alone);
  // The last line has failed only because what it would have replaced was left alone.
  bool FoundTarget() const { return foundTarget_; }
  std::string TakeLeftOut() { return events_.TakeLeftOut(); }  // by the trees of the lines so far
  void EndRound();  // disconnects, and forgets the answers "for all"

 private:
  class Events : public EventsOfTrees {
   public:
    using EventsOfTrees::EventsOfTrees;
    bool unattended = false, inFolder = false;
    // What the user would have been asked about.
    enum class LeftOut { Nothing, Existing, Other } leftOut = LeftOut::Nothing;
    Choice Request(RequestKind kind, TransferFlags& flags, std::string& text) override;
    void BinaryInTextMode() override;

   private:
    void Log(const std::string& line, StatusKind kind) override;
  };
  using InFolder = std::function<CopyResult(RemoteFolder& folder, std::string name)>;

  void Follow(const QueueEntry& directive);
  std::optional<std::string> LocalTarget(const QueueEntry& entry, std::string_view name) const;
  std::string LocalSource(const QueueEntry& entry) const;
  CopyResult Fail(const std::string& why);

  CopyResult CarryOut(const QueueEntry& entry, bool alone);
  CopyResult Download(const QueueEntry& entry, bool alone);
  CopyResult DownloadHttp(const QueueEntry& entry);
  CopyResult Upload(const QueueEntry& entry);
  CopyResult Bring(const QueueEntry& entry);

  CopyResult OnServer(const QueueEntry& entry, std::string_view remote, const InFolder& work,
                      bool single = false);
  bool Connect(ConnectionSettings wanted);
  void Disconnect();

  QueueDefaults defaults_;
  OperationHost& host_;
  const std::shared_ptr<Progress> progress_;
  Events events_;

  std::unique_ptr<TProtoFtp> transport_;
  std::optional<RemoteFolder> folder_;
  std::string folderUrl_;                   // of the last line that named a server
  std::vector<ConnectionSettings> logins_;  // that worked, with the passwords that were typed
  bool mayAskLogin_ = true, foundTarget_ = false;
  TransferFlags flags_;
  std::string headers_;
  std::uint32_t copyFlags_ = 0;
  std::optional<Operation> operation_;
};

}  // namespace remote
