// Transfers, deletions and local copies that wait for their turn while the user goes on working. It has a
// thread and a connection of its own, and no window. Any thread may call it.
//
// A round lasts until no line is left. Cancelling the Progress ends the round and drops its lines.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_set>
#include <vector>

#include "foundation/work/worker_thread.h"
#include "remote/queue/line_worker.h"
#include "remote/queue/list_file.h"

namespace remote {

class TransferQueue : public TMiniThread {
 public:
  // Without entries it waits for some until End; else it ends with its last one. Resume starts it.
  TransferQueue(QueueDefaults defaults, std::vector<QueueEntry> entries, std::optional<ListFile> list,
                std::shared_ptr<OperationHost> host, std::shared_ptr<Progress> progress);

  bool Add(std::vector<QueueEntry> entries);  // false: it is stopping or has ended, and takes none
  void Remove(const std::unordered_set<std::uint64_t>& ids);  // but not the line in work
  void Skip(std::uint64_t id);                                // when that is the line in work
  void End();

  // The lines that are not done, the one in work first. A line's place is its row plus `gone`, and changes
  // only by Remove.
  struct Lines {
    std::uint64_t gone = 0;
    std::size_t count = 0;
  };
  Lines State() const;
  std::optional<QueueEntry> At(std::uint64_t place) const;

 protected:
  void Execute() override;

 private:
  class Host;
  bool WaitForLines();
  void Round();
  std::optional<QueueEntry> Begin();
  bool Skipped();
  bool GoesOnAfter(const QueueEntry& entry, CopyResult end);
  void Finished(bool stop, std::vector<QueueEntry> added);
  void Append(std::vector<QueueEntry> entries);
  void Report();

  const std::shared_ptr<Progress> progress_;
  const std::shared_ptr<OperationHost> host_;
  const bool unattended_, waitsForMore_;
  std::optional<ListFile> list_;
  LineWorker worker_;
  QueueEntry::Kind lastKind_ = QueueEntry::Download;
  struct Failure {
    int reason;  // the number of its text
    std::string line;
  };
  std::vector<Failure> failed_;

  mutable std::mutex mutex_;
  std::condition_variable wake_;
  std::deque<QueueEntry> lines_;
  std::uint64_t gone_ = 0, lastId_ = 0;
  bool working_ = false, skipping_ = false, ending_ = false;
};

int ActionText(QueueEntry::Kind kind);  // "Download", "Copy:" ...

}  // namespace remote
