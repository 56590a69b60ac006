#include "fileops/tree_copy.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "fileops/copy_file.h"
#include "fileops/file_questions.h"
#include "fileops/file_texts.h"
#include "fileops/move_entry.h"
#include "fileops/overwrite.h"
#include "foundation/files/tree_walk.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "foundation/work/thread_pool.h"
#include "panels/model/tree_cache.h"
#include "platform/folders.h"

namespace {

constexpr std::uint32_t kOwnerMayAll = 0700;
constexpr std::size_t kMostWaiting = 1024, kMostInGroup = 128;

// Helpers copy small files ahead, in groups of one folder each. All that may ask happens behind them and in
// the order of the tree, so questions come as if one file was copied after the other.
class TreeCopy {
 public:
  TreeCopy(Operation& operation, std::string_view source, std::string_view target)
      : operation_(operation), source_(source), target_(target), toNull_(IsNullTarget(target)) {}
  CopyResult Run();

 private:
  struct Level {
    std::string source, target;
    std::shared_ptr<Level> parent;
    Entry entry;              // of the source
    bool made = false;        // the target is new
    bool leftBehind = false;  // something in it was not copied or moved
    bool opened = false;      // the user's own source folder got the right to be emptied
    bool over = false;        // nothing is left to do at its end
    std::string commentFile;  // left where it was while its entries travel
  };
  struct Group {
    std::vector<SmallFile*> files;
    ThreadPool::Ticket job;
    bool writtenOut = false;
  };
  struct Waiting {
    std::shared_ptr<Level> level;
    bool ends = false;  // the level; else one of its files
    Entry entry = {};
    SmallFile file = {};
    std::shared_ptr<Group> group = {};  // copied ahead with it
  };

  bool IsMove() const { return operation_.kind == OperationKind::Move; }
  void Take(const TreeStep& step, TreeWalk& walk);
  void Enter(const TreeStep& step, TreeWalk& walk);
  bool MoveWhole(Level& level);
  Ending MakeTarget(Level& level);
  void Add(const TreeStep& step);
  void Failed(const TreeStep& step);

  bool MayGoAhead(const Entry& entry) const;
  void SendAhead();
  void NoteAhead();
  void Settle(std::size_t left = 0);
  CopyResult SettleFile(Waiting& item);
  CopyResult BringFile(const Waiting& item);
  CopyResult Leave(Level& level);
  CopyResult RemoveSource(Level& level, bool commentsSaved);
  void Dress(Level& level);

  Operation& operation_;
  const std::string source_, target_;
  const bool toNull_;
  bool sameVolume_ = false;  // a move tries to rename
  CopyStyle style_;
  std::vector<std::shared_ptr<Level>> levels_;  // those that the walk is in
  std::deque<Waiting> waiting_;
  std::size_t noted_ = 0;         // how many of the first of them NoteAhead has seen
  std::shared_ptr<Group> group_;  // of the last of them, not yet sent ahead
  ThreadPool pool_;
  CopyResult result_ = kDone;
  bool leftBehind_ = false;
};

CopyResult TreeCopy::Run() {
  // Moves look at every file, to know it again; copies look when they open it.
  const bool namesOnly = !IsMove() && operation_.filter.TakesAll();
  TreeWalk walk(source_, {.stop = operation_.progress->StopToken(), .namesOnly = namesOnly});
  while (!Stops(result_)) {
    const TreeStep* step = walk.Next();
    if (!step) break;
    Take(*step, walk);
  }
  if (!Stops(result_)) Settle();
  if (!Stops(result_) && !operation_.GoOn()) result_ = kAborted;
  pool_.Drop();
  // Wherever it stopped, folders get their rights.
  for (Waiting& item : waiting_)
    if (item.ends) Dress(*item.level);
  for (; !levels_.empty(); levels_.pop_back()) Dress(*levels_.back());
  return Stops(result_) ? result_ : leftBehind_ ? kSkipped : kDone;
}

void TreeCopy::Take(const TreeStep& step, TreeWalk& walk) {
  switch (step.kind) {
    case TreeStep::Folder:
      return Enter(step, walk);
    case TreeStep::File:
      return Add(step);
    case TreeStep::Failed:
      return Failed(step);
    case TreeStep::FolderEnd:
      waiting_.push_back({.level = std::move(levels_.back()), .ends = true});
      levels_.pop_back();
      SendAhead();
      if (waiting_.size() >= kMostWaiting) Settle(kMostWaiting / 2);
  }
}

void TreeCopy::Enter(const TreeStep& step, TreeWalk& walk) {
  auto level = std::make_shared<Level>();
  level->source = step.path;
  if (!levels_.empty()) level->parent = levels_.back();
  level->target = level->parent ? AddBackslash(level->parent->target) + step.entry.name : target_;
  // The listing shows names with a leading dot as hidden; the folder itself knows better.
  if (Stat(step.path, level->entry) != 0) level->entry = step.entry;
  levels_.push_back(level);
  if (level->parent && level->parent->over) {
    level->over = true;
    return walk.SkipFolder();
  }
  if (toNull_) return;

  if (IsMove() && level->parent) {
    Settle();
    if (Stops(result_) || MoveWhole(*level)) return walk.SkipFolder();
  }
  if (const Ending ending = MakeTarget(*level)) {
    result_ = *ending;
    level->over = true;
    return walk.SkipFolder();
  }
  if (IsMove() && (level->entry.mode & kOwnerMayAll) != kOwnerMayAll)
    level->opened = SetMode(level->source, level->entry.mode | kOwnerMayAll) == 0;
  if (level->parent) return;
  Entry made;
  sameVolume_ = Stat(level->target, made) == 0 && made.volume == level->entry.volume;
  style_ = StyleOf(operation_, level->entry.volume, source_);
}

// True when nothing in the folder is left to do.
bool TreeCopy::MoveWhole(Level& level) {
  if (IsMounted(level.source)) {
    // What is mounted here lies elsewhere: it is neither moved nor emptied.
    level.over = level.parent->leftBehind = true;
    if (const CopyResult answer = AskFolderStays(operation_, level.source); Stops(answer)) result_ = answer;
    return true;
  }
  if (!sameVolume_ || !operation_.filter.TakesAll()) return false;
  const MoveOutcome outcome = MoveOneFile(operation_, level.source, level.entry, level.target);
  if (outcome.result == MoveResult::MustCopy) return false;
  level.over = true;
  if (outcome.result != MoveResult::Moved) level.parent->leftBehind = true;
  if (outcome.result == MoveResult::Stopped) result_ = outcome.ending;
  return true;
}

// Nothing: it is there.
Ending TreeCopy::MakeTarget(Level& level) {
  for (;;) {
    const IoError error = MakeDir(level.target, (level.entry.mode & 0777) | kOwnerMayAll);
    if (!error) {
      level.made = true;
      NoteCreatedDir(level.target);
      if (!IsMove()) operation_.comments.Copied(level.source, level.target);
      return std::nullopt;
    }
    Settle();  // earlier questions come first
    if (Stops(result_)) return result_;
    Entry old;
    if (error == io::kAlreadyExists && Stat(level.target, old) == 0 && old.IsFolder()) {
      // By a link or a mount it may lead back into the source.
      if (!IsInside(level.target, source_)) return std::nullopt;
      return TellIntoItself(operation_, level.source, level.target);
    }
    if (error != io::kDenied && error != io::kReadOnlyVolume) {
      TellUser(operation_.host, FormatText(file_text::kFolderNotCreated, ShortPath(level.target)));
      return kRefused;
    }
    operation_.host.Beep(BeepKind::Warning);
    if (operation_.host.Box({.text = FormatText(error == io::kDenied ? file_text::kAccessDenied
                                                                     : file_text::kFolderWriteProtected,
                                                ShortPath(level.target)),
                             .buttons = BoxButtons::RetryCancel,
                             .icon = BoxIcon::Warning}) != kRetry)
      return kRefused;
  }
}

void TreeCopy::Add(const TreeStep& step) {
  const std::shared_ptr<Level>& level = levels_.back();
  if (IsCommentFile(step.path)) {
    level->commentFile = step.path;  // its entries travel with their files
    return;
  }
  if (!operation_.filter.Takes(step.entry, step.path)) {
    level->leftBehind = true;
    return;
  }
  Waiting item{.level = level, .entry = step.entry};
  item.file.source = step.path;
  item.file.target = toNull_ ? target_ : AddBackslash(level->target) + step.entry.name;
  item.file.mayExist = !level->made;
  item.file.sourceGoes = IsMove();
  waiting_.push_back(std::move(item));
  if (MayGoAhead(step.entry)) {
    if (!group_) group_ = std::make_shared<Group>();
    waiting_.back().group = group_;
    group_->files.push_back(&waiting_.back().file);
    if (group_->files.size() >= kMostInGroup) SendAhead();
  }
  if (waiting_.size() >= kMostWaiting) Settle(kMostWaiting / 2);
}

void TreeCopy::Failed(const TreeStep& step) {
  Settle();
  if (Stops(result_)) return;
  if (levels_.empty())
    leftBehind_ = true;
  else
    levels_.back()->leftBehind = true;
  if (operation_.flags & overwrite::kSkipUnreadable) return;
  const int answer = AskUser(operation_.host, FormatText(file_text::kCannotRead, ShortPath(step.path)),
                             LoadLangString(buttons::SkipCancel::kText));
  if (answer != buttons::SkipCancel::kSkip) result_ = kCancelled;
}

// To open a pipe or device can already make it act.
bool TreeCopy::MayGoAhead(const Entry& entry) const {
  return !toNull_ && !(IsMove() && sameVolume_) && !entry.link && entry.IsPlainFile() &&
         MayCopySmallFiles(operation_);
}

void TreeCopy::SendAhead() {
  if (!group_) return;
  const std::shared_ptr<Group> group = std::move(group_);
  group->job = pool_.Add([group = group.get(), style = style_, stop = operation_.progress->StopToken()] {
    for (SmallFile* file : group->files)
      if (!stop.stop_requested()) CopySmallFile(*file, style);
  });
}

// What was copied ahead counts as written before anything is asked or replaced: on a volume that ignores
// case, a later file may have taken the name already.
void TreeCopy::NoteAhead() {
  for (; noted_ < waiting_.size(); ++noted_) {
    const Waiting& item = waiting_[noted_];
    if (!item.group) continue;
    pool_.Await(item.group->job);
    if (item.file.done) operation_.NoteWritten({item.file.volume, item.file.inode}, item.file.target);
  }
}

// Brings what waits to its end, but for the last `left` entries. After a stop, the rest still waits.
void TreeCopy::Settle(std::size_t left) {
  SendAhead();
  for (; waiting_.size() > left && !Stops(result_); waiting_.pop_front(), noted_ -= noted_ > 0) {
    Waiting& item = waiting_.front();
    if (item.group) pool_.Await(item.group->job);
    const CopyResult result = item.ends ? Leave(*item.level) : SettleFile(item);
    if (Stops(result)) result_ = result;
    if (result == kSkipped && !item.ends) item.level->leftBehind = true;
  }
}

CopyResult TreeCopy::SettleFile(Waiting& item) {
  // One look at a removable volume serves all that was copied together.
  if (item.file.done) return TakeOverCopy(operation_, item.file, std::exchange(item.group->writtenOut, true));
  NoteAhead();
  return BringFile(item);
}

CopyResult TreeCopy::BringFile(const Waiting& item) {
  std::string target = item.file.target;
  if (IsMove() && sameVolume_) {
    operation_.progress->Names(item.file.source, target);
    const MoveOutcome outcome = MoveOneFile(operation_, item.file.source, item.entry, target);
    if (outcome.result != MoveResult::MustCopy) {
      operation_.FileEnds(static_cast<std::int64_t>(item.entry.size), false);
      return outcome.ending;
    }
  }
  return CopyOneFile(operation_, item.file.source, target).result;
}

CopyResult TreeCopy::Leave(Level& level) {
  CopyResult result = kDone;
  if (!level.over) {
    Dress(level);
    const bool commentsSaved = operation_.comments.Save(level.target);
    if (IsMove()) result = RemoveSource(level, commentsSaved);
  }
  if (level.leftBehind) (level.parent ? level.parent->leftBehind : leftBehind_) = true;
  return result;
}

CopyResult TreeCopy::RemoveSource(Level& level, bool commentsSaved) {
  IoError error = io::kNotEmpty;
  if (!level.leftBehind && commentsSaved) {
    // The description file does not count: its comments have all gone.
    if (!level.commentFile.empty()) (void)Remove(level.commentFile, true);
    error = RemoveDir(level.source);
  }
  if (!error) {
    operation_.comments.Forget(level.source);
    operation_.comments.Moved(level.source, level.target);
    NoteDeletedDir(level.source);
    return kDone;
  }
  operation_.comments.Save(level.source);
  if (level.opened) (void)SetMode(level.source, level.entry.mode);
  const bool expected = level.leftBehind || !operation_.filter.TakesAll();
  level.leftBehind = true;
  if (expected) return kDone;
  operation_.host.Beep(BeepKind::Warning);
  const int answer =
      operation_.host.Box({.text = FormatText(file_text::kFolderNotDeleted, ShortPath(level.source)),
                           .buttons = BoxButtons::OkCancel,
                           .icon = BoxIcon::Warning});
  return answer == kOk ? kDone : kRefused;
}

// Rights, attributes and time come after the contents: else the folder could not be filled.
void TreeCopy::Dress(Level& level) {
  if (std::exchange(level.over, true) || !level.made) return;
  const Entry& entry = level.entry;
  if (style_.userAttributes) (void)CopyUserAttributes(level.source, level.target);
  const std::uint8_t stored = entry.OwnAttributes() & (attr::kHidden | attr::kSystem | attr::kArchive);
  if (stored) (void)SetAttributes(level.target, stored);
  Entry now;
  if (style_.access) {
    (void)CopyAccess(level.source, level.target);
    if (level.opened) (void)SetMode(level.target, entry.mode);
  } else if ((entry.mode & kOwnerMayAll) != kOwnerMayAll && Stat(level.target, now) == 0) {
    (void)SetMode(level.target, now.mode & (entry.mode | ~kOwnerMayAll));
  }
  if (CurrentSettings()->copyDirTimeStamp) (void)SetTime(level.target, entry.modified);
}

}  // namespace

EntryResult CopyTree(Operation& operation, std::string_view source, std::string_view target) {
  return {TreeCopy(operation, source, target).Run(), 0, std::string(target)};
}
