#include "remote/queue/transfer_queue.h"

#include <utility>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/event_sound.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"

namespace remote {

// Once a line is skipped or cancelled it has nothing more to say, not even "User abort!".
class TransferQueue::Host : public OperationHost {
 public:
  Host(std::shared_ptr<OperationHost> user, const Progress& progress)
      : user_(std::move(user)), progress_(progress) {}
  int Ask(const Question& question) override { return Quiet() ? kCancel : user_->Ask(question); }
  int Box(const BoxText& box) override { return Quiet() ? kCancel : user_->Box(box); }
  int AskText(TextQuestion& question) override { return Quiet() ? kCancel : user_->AskText(question); }
  void Tell(Message message) override { user_->Tell(std::move(message)); }
  void Beep(BeepKind kind) override {
    if (!Quiet()) user_->Beep(kind);
  }

 private:
  bool Quiet() const { return progress_.State().cancelled; }
  const std::shared_ptr<OperationHost> user_;
  const Progress& progress_;
};

int ActionText(QueueEntry::Kind kind) {
  switch (kind) {
    case QueueEntry::Upload:
      return text::kUpload;
    case QueueEntry::Delete:
      return text::kDelete;
    case QueueEntry::Copy:
      return text::kCopyAction;
    case QueueEntry::Move:
      return text::kMoveAction;
    default:
      return text::kDownload;
  }
}

TransferQueue::TransferQueue(QueueDefaults defaults, std::vector<QueueEntry> entries,
                             std::optional<ListFile> list, std::shared_ptr<OperationHost> host,
                             std::shared_ptr<Progress> progress)
    : progress_(std::move(progress)),
      host_(std::make_shared<Host>(std::move(host), *progress_)),
      unattended_(defaults.unattended),
      waitsForMore_(entries.empty()),
      list_(std::move(list)),
      worker_(std::move(defaults), *host_, progress_) {
  progress_->ToBackground();
  Append(std::move(entries));
}

void TransferQueue::Append(std::vector<QueueEntry> entries) {
  for (QueueEntry& entry : entries) {
    entry.id = ++lastId_;
    lines_.push_back(std::move(entry));
  }
}

bool TransferQueue::Add(std::vector<QueueEntry> entries) {
  std::lock_guard lock(mutex_);
  if (ending_ || (!lines_.empty() && !skipping_ && progress_->State().cancelled)) return false;
  if (lines_.empty()) progress_->Restart();  // a cancel while it waited
  Append(std::move(entries));
  wake_.notify_all();
  return true;
}

void TransferQueue::Remove(const std::unordered_set<std::uint64_t>& ids) {
  std::lock_guard lock(mutex_);
  const std::uint64_t inWork = working_ ? lines_.front().id : 0;
  std::erase_if(lines_, [&](const QueueEntry& line) { return line.id != inWork && ids.contains(line.id); });
}

void TransferQueue::Skip(std::uint64_t id) {
  std::lock_guard lock(mutex_);
  if (lines_.empty() || lines_.front().id != id || progress_->State().cancelled) return;
  skipping_ = true;
  progress_->Cancel();
}

void TransferQueue::End() {
  std::lock_guard lock(mutex_);
  ending_ = true;
  progress_->Cancel();
  wake_.notify_all();
}

TransferQueue::Lines TransferQueue::State() const {
  std::lock_guard lock(mutex_);
  return {gone_, lines_.size()};
}

std::optional<QueueEntry> TransferQueue::At(std::uint64_t place) const {
  std::lock_guard lock(mutex_);
  if (place < gone_ || place - gone_ >= lines_.size()) return std::nullopt;
  return lines_[place - gone_];
}

void TransferQueue::Execute() {
  while (WaitForLines()) {
    Round();
    Report();
  }
  progress_->Finish();
}

bool TransferQueue::WaitForLines() {
  std::unique_lock lock(mutex_);
  wake_.wait(lock, [&] { return ending_ || !waitsForMore_ || !lines_.empty(); });
  ending_ = ending_ || lines_.empty();
  return !ending_;
}

void TransferQueue::Round() {
  const RunningOperation running(progress_);
  MarkOperationStart();
  bool alone = State().count == 1;
  while (const std::optional<QueueEntry> entry = Begin()) {
    if (!entry->IsDirective()) lastKind_ = entry->kind;
    progress_->Action(LoadLangString(ActionText(lastKind_)));
    progress_->Names("", "");
    progress_->BeginFile(0, 0);
    const bool listed = list_ && !entry->line.empty();
    std::vector<QueueEntry> added;
    const CopyResult end = !progress_->GoOn() ? kStopped
                           : listed && !list_->StillHolds(entry->line, added)
                               ? kSkipped
                               : worker_.Work(*entry, std::exchange(alone, false));
    if (end == kDone && listed) list_->MarkListLineDone(entry->line, added);
    const bool stop = !GoesOnAfter(*entry, end);
    Finished(stop, std::move(added));
    if (stop) break;
  }
  worker_.EndRound();
}

std::optional<QueueEntry> TransferQueue::Begin() {
  std::lock_guard lock(mutex_);
  working_ = !lines_.empty();
  return working_ ? std::optional(lines_.front()) : std::nullopt;
}

bool TransferQueue::Skipped() {
  std::lock_guard lock(mutex_);
  return skipping_ && !ending_;
}

bool TransferQueue::GoesOnAfter(const QueueEntry& entry, CopyResult end) {
  constexpr int kAfterFailure = 1000;
  if (end == kDone || end == kSkipped || Skipped()) return true;
  if (end == kStopped) return false;
  if (unattended_ || State().count == 1) {
    const int reason = worker_.FoundTarget()                ? text::kExistsNotReplaced
                       : entry.kind == QueueEntry::Download ? text::kDownloadError
                                                            : text::kCouldNotBeDone;
    failed_.push_back({reason, LineOf(entry)});
    if (unattended_) Sleep(kAfterFailure, progress_->StopToken());
    return true;
  }
  return AskYesNo(*host_, TextAbout(text::kTransferFailedContinue, LineOf(entry)),
                  LoadLangString(text::kThreadDownload)) == kYes ||
         Skipped();
}

void TransferQueue::Finished(bool stop, std::vector<QueueEntry> added) {
  std::lock_guard lock(mutex_);
  Append(std::move(added));
  const std::size_t leaving = stop ? lines_.size() : 1;
  lines_.erase(lines_.begin(), lines_.begin() + static_cast<std::ptrdiff_t>(leaving));
  gone_ += leaving;
  working_ = false;
  if ((std::exchange(skipping_, false) || stop) && !ending_) progress_->Restart();
}

void TransferQueue::Report() {
  host_->Tell({.id = UM_BACKGROUNDDONE, .a = kRereadLeft | kRereadRight});
  const bool local = lastKind_ == QueueEntry::Copy || lastKind_ == QueueEntry::Move;
  if (unattended_) host_->Beep(BeepKind::Default);
  PlayEventSound(lastKind_ == QueueEntry::Delete ? kDeleteComplete
                 : local                         ? kCopyComplete
                                                 : kTransferComplete);
  std::string text;
  for (const int reason : {text::kDownloadError, text::kCouldNotBeDone, text::kExistsNotReplaced}) {
    constexpr std::size_t kMostNames = 10;
    std::size_t count = 0;
    std::string names;
    for (const Failure& each : failed_)
      if (each.reason == reason && ++count <= kMostNames + 1)
        names += "\n" + (count <= kMostNames ? DisplayName(each.line) : "...");
    if (count == 0) continue;
    text += (text.empty() ? "" : "\n\n") + LoadLangString(reason);
    if (count > 1) text += " (" + std::to_string(count) + "x)";
    text += names;
  }
  failed_.clear();
  if (const std::string leftOut = worker_.TakeLeftOut(); !leftOut.empty())
    text += (text.empty() ? "" : "\n\n") + leftOut;
  if (!text.empty()) Warn(*host_, std::move(text), LoadLangString(text::kThreadDownload));
}

}  // namespace remote
