#include "fileops/copy/tree_copy.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "fileops/copy/copy_file.h"
#include "fileops/copy/file_questions.h"
#include "fileops/copy/move_entry.h"
#include "fileops/file_texts.h"
#include "fileops/overwrite.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "foundation/work/thread_pool.h"
#include "panels/tree/tree_cache.h"
#include "platform/clock.h"
#include "platform/files/folders.h"
#include "platform/files/open_limit.h"

namespace {

constexpr std::uint32_t kOwnerMayAll = 0700;
constexpr std::size_t kMostWaiting = 1024, kMostInGroup = 128;
constexpr int kMostWaitingFolders = 64;  // each is held open
constexpr int kCopyHoldsMs = 500;        // shorter than a question is open

// Of a folder that could not be made. Only missing rights are worth another try.
bool AskRetryFolder(OperationHost& host, std::string_view path, IoError error) {
  if (error != io::kDenied && error != io::kReadOnlyVolume) {
    TellUser(host, FormatText(file_text::kFolderNotCreated, ShortPath(path)));
    return false;
  }
  const int text = error == io::kDenied ? file_text::kAccessDenied : file_text::kFolderWriteProtected;
  host.Beep(BeepKind::Warning);
  return host.Box({.text = FormatText(text, ShortPath(path)),
                   .buttons = BoxButtons::RetryCancel,
                   .icon = BoxIcon::Warning}) == kRetry;
}

// Helpers copy small files ahead, in groups of one folder each. All that may ask happens behind them and in
// the order of the tree, so questions come as if one file was copied after the other.
class TreeCopy {
 public:
  TreeCopy(Operation& operation, const HeldPath& source, std::string_view target)
      : operation_(operation), source_(source), target_(target), toNull_(IsNullTarget(target)) {}
  CopyResult Run();

 private:
  struct Level {
    std::string source, target;
    std::shared_ptr<Level> parent;
    Entry entry;                // of the source
    std::optional<Entry> made;  // the target, when it is new
    bool leftBehind = false;    // something in it was not copied or moved
    bool over = false;          // nothing is left to do at its end
    std::string commentFile;    // left where it was while its entries travel
    HeldPath held;              // these two from the end of its walk on
    std::shared_ptr<OpenFolder> folder;
  };
  struct Group {
    std::vector<SmallFile*> files;
    std::shared_ptr<const OpenFolder> folder;  // of the targets, until they are written
    ThreadPool::Ticket job;
    std::int64_t sentMs = 0;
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
  void EnterTop(const Level& level, const OpenFolder& folder);
  void End(const TreeStep& step, TreeWalk& walk);
  bool MoveWhole(Level& level, const TreeStep& step, const OpenFolder& folder);
  Ending MakeTarget(Level& level);
  Ending Merge(const Level& level, HeldPath& held, const Entry& old);
  bool IsNewLink(const HeldPath& link) const;
  bool LeadsIntoSource(const Level& level, const HeldPath& target, const Entry& entry);
  bool ViewLeadsIntoSource(const std::string& target) const;
  void Add(const TreeStep& step);
  void Failed(const TreeStep& step);

  void SendAhead();
  void NoteAhead();
  void Settle(std::size_t left = 0);
  CopyResult SettleFile(Waiting& item);
  bool IsOutdated(const Waiting& item) const;
  CopyResult BringFile(const HeldPath& source, const Entry& entry, std::string target);
  CopyResult Leave(const std::shared_ptr<Level>& level);
  CopyResult Close(Level& level);
  CopyResult RemoveSource(Level& level, bool emptied);
  bool MoveCommentsLeft(const Level& level);
  void Dress(Level& level);

  Operation& operation_;
  const HeldPath& source_;
  const std::string target_;
  const bool toNull_;
  const int mostWaitingFolders_ = FoldersToHold(kMostWaitingFolders);
  bool sameVolume_ = false;  // a move tries to rename
  CopyStyle style_;
  std::vector<std::shared_ptr<Level>> levels_;  // those that the walk is in
  std::deque<Waiting> waiting_;
  int waitingFolders_ = 0;
  std::size_t noted_ = 0;         // how many of the first that wait NoteAhead has seen
  std::shared_ptr<Group> group_;  // of the last that wait, not yet sent ahead
  std::set<FileId> made_;         // target folders: none of them is entered as a source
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
  result_ = operation_.moved.Settle(result_);
  // Wherever it stopped, folders get their rights.
  for (; !waiting_.empty(); waiting_.pop_front())
    if (waiting_.front().ends) Dress(*waiting_.front().level);
  for (walk.Unwind(); walk.Next(); levels_.pop_back()) {
    levels_.back()->folder = walk.Folder();
    Dress(*levels_.back());
    levels_.back()->folder.reset();
  }
  return Stops(result_) ? result_ : leftBehind_ ? kSkipped : kDone;
}

void TreeCopy::Take(const TreeStep& step, TreeWalk& walk) {
  operation_.comments.Pin(step.Held());
  switch (step.kind) {
    case TreeStep::Folder:
      return Enter(step, walk);
    case TreeStep::File:
      return Add(step);
    case TreeStep::Failed:
      return Failed(step);
    case TreeStep::FolderEnd:
      return End(step, walk);
  }
}

void TreeCopy::Enter(const TreeStep& step, TreeWalk& walk) {
  const auto level = std::make_shared<Level>();
  level->source = step.path;
  if (!levels_.empty()) level->parent = levels_.back();
  level->target = level->parent ? AddBackslash(level->parent->target) + step.entry.name : target_;
  level->entry = step.entry;
  levels_.push_back(level);
  if (IsHiddenNameInUse(step.entry.name)) {  // the mark of another operation, which goes at once
    level->over = true;
    return walk.SkipFolder();
  }
  OpenFolder& folder = *walk.Folder();
  // Of one that cannot be opened the walk tells next.
  level->over = folder.Look(level->entry) != 0;
  if (level->over && folder.IsOpen()) {
    walk.SkipFolder();
    return Failed(step);
  }
  if (toNull_ || level->over) return;

  if (levels_.size() % mostWaitingFolders_ == 0) Settle();  // files that wait hold their folders open
  if (made_.contains({level->entry.volume, level->entry.inode})) {
    Settle();
    if (!Stops(result_)) result_ = TellIntoItself(operation_, source_.Path(), target_);
  } else if (IsMove() && level->parent && (sameVolume_ || folder.IsMounted())) {
    Settle();
    if (Stops(result_) || MoveWhole(*level, step, folder)) return walk.SkipFolder();
  }
  if (const Ending ending = Stops(result_) ? result_ : MakeTarget(*level)) {
    if (Stops(*ending)) {
      result_ = *ending;
      return;
    }
    level->over = level->leftBehind = true;
    return walk.SkipFolder();
  }
  if (IsMove()) folder.Unlock();
  if (!level->parent) EnterTop(*level, folder);
}

void TreeCopy::EnterTop(const Level& level, const OpenFolder& folder) {
  // While the folder was write-protected, nobody could tell.
  if (!level.made && folder.IsUnlocked() && ViewLeadsIntoSource(target_)) {
    result_ = TellIntoItself(operation_, source_.Path(), target_);
    return;
  }
  Entry made;
  sameVolume_ = Stat(level.target, made) == 0 && made.volume == level.entry.volume;
  style_ = StyleOf(operation_, level.entry.volume, source_.Path());
}

void TreeCopy::End(const TreeStep& step, TreeWalk& walk) {
  levels_.back()->held = step.Held();
  levels_.back()->folder = walk.Folder();
  waiting_.push_back({.level = std::move(levels_.back()), .ends = true});
  levels_.pop_back();
  SendAhead();
  if (++waitingFolders_ >= mostWaitingFolders_ || waiting_.size() >= kMostWaiting)
    Settle(waiting_.size() / 2);
}

// True when nothing in the folder is left to do.
bool TreeCopy::MoveWhole(Level& level, const TreeStep& step, const OpenFolder& folder) {
  if (folder.IsMounted()) {
    // What is mounted here lies elsewhere: it is neither moved nor emptied.
    level.over = level.parent->leftBehind = true;
    if (const CopyResult answer = AskFolderStays(operation_, level.source); Stops(answer)) result_ = answer;
    return true;
  }
  if (!operation_.filter.TakesAll()) return false;
  const Ending ending = MoveOneFile(operation_, step.Held(), level.entry, level.target).ending;
  if (!ending) return false;
  level.over = true;
  if (*ending != kDone) level.parent->leftBehind = true;
  if (Stops(*ending)) result_ = *ending;
  return true;
}

// Nothing: it is there.
Ending TreeCopy::MakeTarget(Level& level) {
  for (;;) {
    HeldPath held;
    if (Ending ending = HoldTarget(operation_, level.target, held)) return ending;
    const std::string reach = held.Reach();
    const IoError error = MakeDir(reach, (level.entry.mode & 0777) | kOwnerMayAll);
    if (!error) {
      if (Entry made; StatItself(reach, made) == 0) {
        level.made = made;
        if (operation_.VolumeFacts(made.volume, level.target).NumbersLast())
          made_.insert({made.volume, made.inode});
      }
      operation_.targetFolders.Note(held, false);
      NoteCreatedDir(level.target);
      if (!IsMove()) operation_.comments.Copied(level.source, level.target);
      return std::nullopt;
    }
    Settle();  // earlier questions come first
    if (Stops(result_)) return result_;
    Entry old;
    if (error == io::kAlreadyExists && Stat(reach, old) == 0 && old.IsFolder() &&
        !(old.link && IsNewLink(held)))
      return Merge(level, held, old);
    if (error == io::kBadName || error == io::kNoPath) {
      // While its parent is there, the volume cannot hold the name.
      const IoError cause = IsDirectory(FolderOf(reach)) ? io::kBadName : error;
      if (const Ending ending = AskUnwritable(operation_, level.target, cause)) return ending;
      continue;
    }
    if (!AskRetryFolder(operation_.host, level.target, error)) return kRefused;
    // While the folder was write-protected, nobody could tell.
    if (ViewLeadsIntoSource(level.target)) return TellIntoItself(operation_, level.source, level.target);
  }
}

// The target exists already.
Ending TreeCopy::Merge(const Level& level, HeldPath& held, const Entry& old) {
  if (LeadsIntoSource(level, held, old)) return TellIntoItself(operation_, level.source, level.target);
  operation_.targetFolders.Note(held, old.link);
  // Earlier questions may have been open for long.
  return HoldTarget(operation_, level.target, held);
}

// One that has come since the user chose the target, perhaps with this operation, leads to a folder that the
// user never chose.
bool TreeCopy::IsNewLink(const HeldPath& link) const {
  Entry entry;
  return StatItself(link.Reach(), entry) == 0 &&
         (operation_.targetFolders.CameLater(entry.touched) ||
          operation_.HasWritten({entry.volume, entry.inode}, link.Path()));
}

// A folder that exists at the target may lie in the source: by a link, by a mount, or because the source lies
// in the target under a second view.
bool TreeCopy::LeadsIntoSource(const Level& level, const HeldPath& target, const Entry& entry) {
  if (IsInside(level.target, source_.Path()) || operation_.views.MayBeOne(source_.Path(), level.target))
    return true;
  OpenFolder folder;
  const bool leadsElsewhere = entry.link || (level.parent && folder.Open(target) == 0 && folder.IsMounted());
  // The folder around it took no mark, so nobody could tell where that lies.
  const bool untried = level.parent && !CanCreateIn(level.parent->target);
  return (leadsElsewhere || untried) && ViewLeadsIntoSource(level.target);
}

bool TreeCopy::ViewLeadsIntoSource(const std::string& target) const {
  return NestingByView(source_.Path(), target, operation_.progress->StopToken()) != Nesting::Apart;
}

void TreeCopy::Add(const TreeStep& step) {
  if (levels_.empty()) return Failed(step);        // a link or file has taken the place of the folder
  if (IsHiddenNameInUse(step.entry.name)) return;  // another operation is just writing it
  const std::shared_ptr<Level>& level = levels_.back();
  if (operation_.comments.TravelFrom(step.path)) {
    level->commentFile = step.path;  // its entries travel with their files
    return;
  }
  if (!operation_.filter.Takes(step.entry, step.path)) {
    level->leftBehind = true;
    return;
  }
  Waiting item{.level = level, .entry = step.entry};
  item.file.source = step.Held();
  item.file.target = toNull_ ? target_ : AddBackslash(level->target) + step.entry.name;
  item.file.mayExist = !level->made;
  item.file.sourceGoes = IsMove();
  if (group_ && FolderOf(group_->files[0]->target) != FolderOf(item.file.target)) SendAhead();
  waiting_.push_back(std::move(item));
  if (!toNull_ && !(IsMove() && sameVolume_) && MayCopySmallFile(operation_, step.entry)) {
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

void TreeCopy::SendAhead() {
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

// What was copied ahead counts as written before anything is asked or replaced: on a volume that ignores
// case, a later file may have taken the name already.
void TreeCopy::NoteAhead() {
  for (; noted_ < waiting_.size(); ++noted_) {
    const Waiting& item = waiting_[noted_];
    if (!item.group) continue;
    pool_.Await(item.group->job);
    if (item.file.done)
      operation_.NoteWritten({item.file.copy.volume, item.file.copy.inode}, item.file.target);
  }
}

// Brings what waits to its end, but for the last `left` entries. After a stop, the rest still waits.
void TreeCopy::Settle(std::size_t left) {
  SendAhead();
  for (; waiting_.size() > left && !Stops(result_); waiting_.pop_front(), noted_ -= noted_ > 0) {
    Waiting& item = waiting_.front();
    if (item.group) pool_.Await(item.group->job);
    waitingFolders_ -= item.ends;
    const CopyResult result = item.ends ? Leave(item.level) : SettleFile(item);
    if (Stops(result)) result_ = result;
    if (result == kSkipped && !item.ends) item.level->leftBehind = true;
  }
}

CopyResult TreeCopy::SettleFile(Waiting& item) {
  if (item.file.done && !IsOutdated(item)) return TakeOverCopy(operation_, item.file);
  NoteAhead();
  return item.file.done ? CopyAgain(operation_, item.file)
                        : BringFile(item.file.source, item.entry, item.file.target);
}

// The source was saved since it was copied ahead, during the question about another file.
bool TreeCopy::IsOutdated(const Waiting& item) const {
  return NowMs() - item.group->sentMs > kCopyHoldsMs &&
         ChangedSince(item.file.source.Reach(), item.file.from);
}

CopyResult TreeCopy::BringFile(const HeldPath& source, const Entry& entry, std::string target) {
  if (IsMove() && sameVolume_) {
    operation_.progress->Names(source.Path(), target);
    if (const Ending ending = MoveOneFile(operation_, source, entry, target).ending) {
      operation_.FileEnds(static_cast<std::int64_t>(entry.size), false);
      return *ending;
    }
  }
  return CopyOneFile(operation_, source, target).result;
}

// A moved folder is closed behind the sources that it holds.
CopyResult TreeCopy::Leave(const std::shared_ptr<Level>& level) {
  if (!IsMove()) return Close(*level);
  if (!sameVolume_ && !level->over) {
    Entry target;
    if (Stat(level->target, target) == 0) operation_.moved.AddFolder(target.volume, level->target);
  }
  return operation_.moved.Then([this, level] { return Close(*level); });
}

CopyResult TreeCopy::Close(Level& level) {
  CopyResult result = kDone;
  if (!level.over) {
    if (IsMove()) {
      level.leftBehind |= operation_.moved.Stopped() || operation_.moved.Stays(level.source) ||
                          !level.folder->IsAt(level.source) || !IsDirectory(level.target);
      // While the volume was write-protected, nobody could tell.
      level.leftBehind |= !level.made && operation_.views.MayBeOne(level.source, level.target);
    }
    const bool emptied = IsMove() && !level.leftBehind && MoveCommentsLeft(level);
    operation_.comments.Save(level.target);
    Dress(level);
    if (IsMove()) result = RemoveSource(level, emptied);
  }
  if (level.leftBehind) (level.parent ? level.parent->leftBehind : leftBehind_) = true;
  level.folder.reset();
  level.held = {};
  return result;
}

// The description file goes with its last comment. What it holds beside comments goes along as a file where
// the target has none, else it stays: false.
bool TreeCopy::MoveCommentsLeft(const Level& level) {
  if (level.commentFile.empty()) return true;
  operation_.comments.MovedRest(level.source, level.target);
  if (!operation_.comments.Save(level.target) || !operation_.comments.Save(level.source)) return false;
  const HeldPath file(level.commentFile, level.folder);
  const std::string target = AddBackslash(level.target) + file.Name();
  Entry entry;
  if (Stat(file.Reach(), entry) != 0) return true;
  return !PathExists(target) && operation_.moved.Settle(BringFile(file, entry, target)) == kDone;
}

CopyResult TreeCopy::RemoveSource(Level& level, bool emptied) {
  if (emptied && RemoveDir(level.held.Reach()) == 0) {
    operation_.comments.Forget(level.source);
    operation_.comments.Moved(level.source, level.target);
    NoteDeletedDir(level.source);
    return kDone;
  }
  operation_.comments.Save(level.source);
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

// Rights, attributes and time come after the contents: else the folder could not be filled. Only the very
// folder that was made gets them.
void TreeCopy::Dress(Level& level) {
  if (std::exchange(level.over, true) || !level.made) return;
  OpenFolder folder;
  Entry now;
  if (folder.Open(level.target) != 0 || folder.Look(now) != 0 || now.volume != level.made->volume) return;
  if (now.inode != level.made->inode && operation_.VolumeFacts(now.volume, level.target).NumbersLast())
    return;
  const Entry& entry = level.entry;
  const std::string source = level.folder->Reach(), target = folder.Reach();
  if (style_.userAttributes) (void)CopyUserAttributes(source, target);
  const std::uint8_t stored = entry.OwnAttributes() & (attr::kHidden | attr::kSystem | attr::kArchive);
  if (stored) (void)SetAttributes(target, stored);
  if (style_.access) {
    (void)CopyAccess(source, target);
    if (level.folder->IsUnlocked()) (void)SetMode(target, entry.mode);
  } else if ((entry.mode & kOwnerMayAll) != kOwnerMayAll) {
    (void)SetMode(target, now.mode & (entry.mode | ~kOwnerMayAll));
  }
  if (CurrentSettings()->copyDirTimeStamp) (void)SetTime(target, entry.modified);
}

}  // namespace

EntryResult CopyTree(Operation& operation, const HeldPath& source, std::string_view target) {
  const Nesting nesting = IsNullTarget(target)
                              ? Nesting::Apart
                              : NestingByView(source.Path(), target, operation.progress->StopToken());
  const CopyResult result = nesting == Nesting::Same     ? TellOntoItself(operation)
                            : nesting == Nesting::Inside ? TellIntoItself(operation, source.Path(), target)
                                                         : TreeCopy(operation, source, target).Run();
  return {result, 0, std::string(target)};
}
