#include "fileops/copy/copy_queue.h"

#include <optional>
#include <utility>

#include "foundation/text/path_text.h"
#include "platform/clock.h"
#include "platform/files/entry.h"
#include "platform/files/open_limit.h"

namespace {
constexpr std::size_t kMostWaiting = 1024, kMostInGroup = 128;
constexpr int kMostFolders = 64;   // each is held open
constexpr int kCopyHoldsMs = 500;  // no question is answered faster
}  // namespace

CopyQueue::CopyQueue(Operation& operation, CopyStyle style, Bring bring, Leave leave)
    : operation_(operation),
      style_(style),
      bring_(std::move(bring)),
      leave_(std::move(leave)),
      mostFolders_(FoldersToHold(kMostFolders)) {}

CopyResult CopyQueue::AddFile(QueuedFile file, bool copyAhead) {
  if (group_ && FolderOf(group_->files[0]->target) != FolderOf(file.copy.target)) SendGroup();
  Add({.file = std::move(file)});
  if (copyAhead) {
    if (!group_) group_ = std::make_shared<Group>();
    waiting_.back().group = group_;
    group_->files.push_back(&waiting_.back().file.copy);
    if (group_->files.size() >= kMostInGroup) SendGroup();
  }
  return FinishHalfIfFull();
}

CopyResult CopyQueue::AddEnd(std::shared_ptr<CopiedFolder> folder) {
  Add({.file = {.folder = std::move(folder), .entry = {}, .copy = {}}, .isEnd = true});
  SendGroup();
  return FinishHalfIfFull();
}

void CopyQueue::Add(Item item) {
  item.opensFolder = waiting_.empty() || waiting_.back().file.folder != item.file.folder;
  folders_ += item.opensFolder;
  waiting_.push_back(std::move(item));
}

CopyResult CopyQueue::FinishHalfIfFull() {
  const bool full = waiting_.size() >= kMostWaiting || folders_ >= mostFolders_;
  return full ? Finish(waiting_.size() / 2) : kDone;
}

CopyResult CopyQueue::Finish(std::size_t left) {
  SendGroup();
  CopyResult result = kDone;
  for (; waiting_.size() > left && !Stops(result); waiting_.pop_front(), noted_ -= noted_ > 0) {
    const Item& item = waiting_.front();
    folders_ -= item.opensFolder;
    result = item.isEnd ? leave_(item.file.folder) : FinishFile(item);
  }
  return Stops(result) ? kStopped : kDone;
}

std::vector<std::shared_ptr<CopiedFolder>> CopyQueue::Drop() {
  pool_.Drop();
  std::vector<std::shared_ptr<CopiedFolder>> folders;
  for (Item& item : waiting_)
    if (item.isEnd) folders.push_back(std::move(item.file.folder));
  waiting_.clear();
  return folders;
}

void CopyQueue::SendGroup() {
  if (!group_) return;
  const std::shared_ptr<Group> group = std::move(group_);
  const std::optional<HeldPath> first = operation_.targetFolders.HoldUnlessSwapped(group->files[0]->target);
  if (first) {
    group->folder = first->Folder();
    operation_.comments.Pin(*first);
  }
  group->sentMs = NowMs();
  group->job = pool_.Add([group = group.get(), style = style_, stop = operation_.progress->StopToken()] {
    const std::shared_ptr<const OpenFolder> folder = std::move(group->folder);
    for (SmallFile* file : group->files)
      if (folder && !stop.stop_requested()) CopySmallFile(*file, {file->target, folder}, style);
  });
}

CopyResult CopyQueue::FinishFile(const Item& item) {
  if (item.group) pool_.Await(item.group->job);
  if (item.file.copy.done && !IsOutdated(item)) return TakeOverCopy(operation_, item.file.copy);
  NoteCopiedAhead();
  return bring_(item.file);
}

// The source was saved since it was copied ahead, during the question about another file.
bool CopyQueue::IsOutdated(const Item& item) {
  return NowMs() - item.group->sentMs > kCopyHoldsMs &&
         ChangedSince(item.file.copy.source.Reach(), item.file.copy.from);
}

// What was copied ahead counts as written before anything is asked or replaced: on a volume that ignores
// case, a later file may have taken the name already.
void CopyQueue::NoteCopiedAhead() {
  for (; noted_ < waiting_.size(); ++noted_) {
    const Item& item = waiting_[noted_];
    if (!item.group) continue;
    pool_.Await(item.group->job);
    const SmallFile& copy = item.file.copy;
    if (copy.done) operation_.NoteWritten({copy.copy.volume, copy.copy.inode}, copy.target);
  }
}
