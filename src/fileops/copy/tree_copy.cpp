#include "fileops/copy/tree_copy.h"

#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "fileops/copy/copy_file.h"
#include "fileops/copy/copy_queue.h"
#include "fileops/copy/file_questions.h"
#include "fileops/copy/move_entry.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/entry_target.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/tree/tree_cache.h"
#include "platform/files/changing.h"
#include "platform/files/folders.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"

namespace {

constexpr std::uint32_t kOwnerMayAll = 0700;

// Of a folder that could not be made. Only missing rights are worth another try.
bool AskRetryFolder(OperationHost& host, std::string_view path, IoError error) {
  if (error != io::kDenied && error != io::kReadOnlyVolume) {
    Warn(host, FormatText(text::kFolderNotCreated, ShortPath(path)));
    return false;
  }
  const int text = error == io::kDenied ? text::kNoRightToMakeFolder : text::kFolderWriteProtected;
  host.Beep(BeepKind::Warning);
  return host.Box({.text = FormatText(text, ShortPath(path)),
                   .buttons = BoxButtons::RetryCancel,
                   .icon = BoxIcon::Warning}) == kRetry;
}

// The source of a copy made ahead has been saved since: a new copy takes the place of the first.
CopyResult CopyAgain(Operation& operation, const SmallFile& file) {
  Entry first = file.copy;
  first.modified = file.from.modified;
  TargetPlace place{.action = TargetPlace::Replace, .old = {}, .checkedMs = {}, .answered = true};
  // When somebody else has changed the first copy, the user is asked about it.
  if (StatItself(file.target, place.old) != 0 || !Unchanged(first, place.old))
    return CopyOneFile(operation, file.source, file.target).result;
  return CopyToPlace(operation, file.source, file.from, file.target, std::move(place)).result;
}

}  // namespace

// A folder of the source on its way to the target.
struct CopiedFolder {
  std::string source, target;
  std::shared_ptr<CopiedFolder> parent;
  Entry entry;                // of the source
  std::optional<Entry> made;  // the target, when it is new
  bool leftBehind = false;    // something in it was not copied or moved
  bool over = false;          // nothing is left to do at its end
  std::string commentFile;    // left where it was while its entries travel
  // The source and its path, set when the walk leaves the folder.
  std::shared_ptr<OpenFolder> open;
  HeldPath held;
};

namespace {

// Walks through the source, makes or merges the folders of the target, and removes the folders that a move
// has emptied. The files go through a CopyQueue. Whatever asks a question first finishes that, because
// questions come in the order of the tree.
class TreeCopy {
 public:
  TreeCopy(Operation& operation, const HeldPath& source, std::string_view target);
  CopyResult Run();

 private:
  bool IsMove() const { return operation_.kind == OperationKind::Move; }
  void Take(const TreeStep& step, TreeWalk& walk);
  void Enter(const TreeStep& step, TreeWalk& walk);
  void Leave(const TreeStep& step, TreeWalk& walk);
  void AddFile(const TreeStep& step);
  void Failed(const TreeStep& step);

  CopyResult Begin(CopiedFolder& folder, const TreeStep& step, OpenFolder& open);
  CopyResult BeginTop(const CopiedFolder& top, const OpenFolder& open);
  Ending MoveWhole(CopiedFolder& folder, const TreeStep& step, const OpenFolder& open);
  CopyResult MakeTarget(CopiedFolder& folder);
  CopyResult Merge(const CopiedFolder& folder, HeldPath& held, const Entry& old);
  bool IsNewLink(const HeldPath& link) const;
  bool LeadsIntoSource(const CopiedFolder& folder, const HeldPath& target, const Entry& entry);
  bool MirrorLeadsIntoSource(const std::string& target) const;

  CopyResult BringQueued(const QueuedFile& file);
  CopyResult BringFile(const HeldPath& source, const Entry& entry, std::string target);
  CopyResult End(const std::shared_ptr<CopiedFolder>& folder);
  CopyResult Close(CopiedFolder& folder);
  CopyResult RemoveSource(CopiedFolder& folder, bool emptied);
  bool MoveCommentsLeft(const CopiedFolder& folder);
  void FinishTarget(CopiedFolder& folder);

  Operation& operation_;
  const HeldPath& source_;
  const std::string target_;
  const bool toNull_;
  const CopyStyle style_;
  bool sameVolume_ = false;                            // a move tries to rename
  std::vector<std::shared_ptr<CopiedFolder>> levels_;  // those that the walk is in
  std::set<FileId> made_;                              // target folders: none of them is entered as a source
  CopyResult result_ = kDone;
  bool leftBehind_ = false;
  CopyQueue queue_;
};

CopyStyle StyleOfTree(Operation& operation, const HeldPath& source) {
  Entry entry;
  return StyleOf(operation, Stat(source.Reach(), entry) == 0 ? entry.volume : 0, source.Path());
}

TreeCopy::TreeCopy(Operation& operation, const HeldPath& source, std::string_view target)
    : operation_(operation),
      source_(source),
      target_(target),
      toNull_(IsNullTarget(target)),
      style_(StyleOfTree(operation, source)),
      queue_(
          operation, style_, [this](const QueuedFile& file) { return BringQueued(file); },
          [this](const std::shared_ptr<CopiedFolder>& folder) { return End(folder); }) {}

CopyResult TreeCopy::Run() {
  // Moves look at every file, to know it again; copies look when they open it.
  const bool namesOnly = !IsMove() && operation_.filter.TakesAll();
  TreeWalk walk(source_, {.stop = operation_.progress->StopToken(), .namesOnly = namesOnly});
  while (!Stops(result_)) {
    const TreeStep* step = walk.Next();
    if (!step) break;
    Take(*step, walk);
  }
  if (!Stops(result_)) result_ = queue_.Finish();
  if (!Stops(result_) && !operation_.GoOn()) result_ = kStopped;
  const std::vector<std::shared_ptr<CopiedFolder>> unfinished = queue_.Drop();
  result_ = operation_.moved.FlushAndDelete(result_);
  // Wherever it stopped, folders get their rights.
  for (const std::shared_ptr<CopiedFolder>& folder : unfinished) FinishTarget(*folder);
  for (walk.Unwind(); walk.Next(); levels_.pop_back()) {
    levels_.back()->open = walk.Folder();
    FinishTarget(*levels_.back());
    levels_.back()->open.reset();
  }
  return Stops(result_) ? kStopped : leftBehind_ ? kSkipped : kDone;
}

void TreeCopy::Take(const TreeStep& step, TreeWalk& walk) {
  operation_.comments.Pin(step.Held());
  switch (step.kind) {
    case TreeStep::Folder:
      return Enter(step, walk);
    case TreeStep::File:
      return AddFile(step);
    case TreeStep::Failed:
      return Failed(step);
    case TreeStep::FolderEnd:
      return Leave(step, walk);
  }
}

void TreeCopy::Enter(const TreeStep& step, TreeWalk& walk) {
  const auto folder = std::make_shared<CopiedFolder>();
  folder->source = step.path;
  if (!levels_.empty()) folder->parent = levels_.back();
  folder->target = folder->parent ? AddBackslash(folder->parent->target) + step.entry.name : target_;
  folder->entry = step.entry;
  levels_.push_back(folder);
  if (IsHiddenNameInUse(step.entry.name)) {  // the mark of another operation, which goes at once
    folder->over = true;
    return walk.SkipFolder();
  }
  OpenFolder& open = *walk.Folder();
  // When it cannot be opened, the walk's next step is Failed.
  folder->over = open.Stat(folder->entry) != 0;
  if (folder->over && open.IsOpen()) {
    walk.SkipFolder();
    return Failed(step);
  }
  if (toNull_ || folder->over) return;

  const CopyResult begun = Begin(*folder, step, open);
  if (Stops(begun)) result_ = kStopped;
  if (begun == kSkipped) folder->over = folder->leftBehind = true;
  if (folder->over) walk.SkipFolder();
}

// kSkipped: the folder stays out of the copy. When a move has renamed it with all its contents, it is `over`.
CopyResult TreeCopy::Begin(CopiedFolder& folder, const TreeStep& step, OpenFolder& open) {
  if (made_.contains({folder.entry.volume, folder.entry.inode}))
    return Stops(queue_.Finish()) ? kStopped : TellIntoItself(operation_, source_.Path(), target_);
  if (IsMove() && folder.parent && (sameVolume_ || open.IsMounted())) {
    if (Stops(queue_.Finish())) return kStopped;
    if (const Ending ending = MoveWhole(folder, step, open)) return *ending;
  }
  if (const CopyResult made = MakeTarget(folder); made != kDone) return made;
  if (IsMove()) open.Unlock();
  return folder.parent ? kDone : BeginTop(folder, open);
}

CopyResult TreeCopy::BeginTop(const CopiedFolder& top, const OpenFolder& open) {
  // CopyTree has tested that already, but not if the source was write-protected then.
  if (!top.made && open.IsUnlocked() && MirrorLeadsIntoSource(target_))
    return TellIntoItself(operation_, source_.Path(), target_);
  Entry target;
  sameVolume_ = Stat(top.target, target) == 0 && target.volume == top.entry.volume;
  return kDone;
}

void TreeCopy::Leave(const TreeStep& step, TreeWalk& walk) {
  const std::shared_ptr<CopiedFolder> folder = std::move(levels_.back());
  levels_.pop_back();
  folder->held = step.Held();
  folder->open = walk.Folder();
  result_ = queue_.AddEnd(folder);
}

// An empty result: it cannot be renamed, so its entries are moved one by one.
Ending TreeCopy::MoveWhole(CopiedFolder& folder, const TreeStep& step, const OpenFolder& open) {
  // What is mounted here lies elsewhere: it is neither moved nor emptied.
  if (open.IsMounted()) return AskFolderStays(operation_, folder.source);
  if (!operation_.filter.TakesAll()) return std::nullopt;
  const Ending ending = MoveOneFile(operation_, step.Held(), folder.entry, folder.target).ending;
  folder.over = ending == kDone;
  return ending;
}

// Makes the target folder or merges into an existing one. kSkipped: this folder is left out.
CopyResult TreeCopy::MakeTarget(CopiedFolder& folder) {
  for (;;) {
    HeldPath held;
    if (Ending ending = HoldTarget(operation_, folder.target, held)) return *ending;
    const std::string reach = held.Reach();
    const IoError error = MakeDir(reach, (folder.entry.mode & 0777) | kOwnerMayAll);
    if (!error) {
      if (Entry made; StatItself(reach, made) == 0) {
        folder.made = made;
        if (operation_.VolumeFacts(made.volume, folder.target).NumbersLast())
          made_.insert({made.volume, made.inode});
      }
      operation_.targetFolders.Note(held, false);
      NoteCreatedDir(folder.target);
      if (!IsMove()) operation_.comments.Copied(folder.source, folder.target);
      return kDone;
    }
    if (Stops(queue_.Finish())) return kStopped;
    Entry old;
    if (error == io::kAlreadyExists && Stat(reach, old) == 0 && old.IsFolder() &&
        !(old.link && IsNewLink(held)))
      return old.link && IsLinkOfAnotherUser(reach) ? AskLinkOfAnotherUser(operation_, folder.target)
                                                    : Merge(folder, held, old);
    if (error == io::kBadName || error == io::kNoPath) {
      // While its parent is there, the volume cannot hold the name.
      const IoError cause = IsDirectory(FolderOf(reach)) ? io::kBadName : error;
      if (const Ending ending = AskUnwritable(operation_, folder.target, cause)) return *ending;
      continue;
    }
    if (!AskRetryFolder(operation_.host, folder.target, error)) return kStopped;
    // The first test could not tell while the target was write-protected.
    if (MirrorLeadsIntoSource(folder.target)) return TellIntoItself(operation_, folder.source, folder.target);
  }
}

CopyResult TreeCopy::Merge(const CopiedFolder& folder, HeldPath& held, const Entry& old) {
  if (LeadsIntoSource(folder, held, old)) return TellIntoItself(operation_, folder.source, folder.target);
  if (old.link && !WantsToFollow(operation_.host, folder.target)) return kSkipped;
  operation_.targetFolders.Note(held, old.link);
  // Earlier questions may have been open for long, so its folder is checked once more.
  return HoldTarget(operation_, folder.target, held).value_or(kDone);
}

// A link at the target that is younger than the user's choice, or made by this operation: merging through it
// would write to a folder that he never chose.
bool TreeCopy::IsNewLink(const HeldPath& link) const {
  Entry entry;
  return StatItself(link.Reach(), entry) == 0 &&
         (operation_.targetFolders.CameLater(entry.changed) ||
          operation_.HasWritten({entry.volume, entry.inode}, link.Path()));
}

// A folder that exists at the target may lie in the source: by a link, by a mount, or because a mirror shows
// the target around the source.
bool TreeCopy::LeadsIntoSource(const CopiedFolder& folder, const HeldPath& target, const Entry& entry) {
  if (IsInside(folder.target, source_.Path()) || operation_.mirrors.MayBeOne(source_.Path(), folder.target))
    return true;
  OpenFolder open;
  const bool leadsElsewhere = entry.link || (folder.parent && open.Open(target) == 0 && open.IsMounted());
  // No mark could be put into the folder around it, so that one was not tested.
  const bool untried = folder.parent && !CanCreateIn(folder.parent->target);
  return (leadsElsewhere || untried) && MirrorLeadsIntoSource(folder.target);
}

bool TreeCopy::MirrorLeadsIntoSource(const std::string& target) const {
  return NestingByMirror(source_.Path(), target, operation_.progress->StopToken()) != Nesting::Apart;
}

void TreeCopy::AddFile(const TreeStep& step) {
  if (levels_.empty()) return Failed(step);        // a link or file has taken the place of the folder
  if (IsHiddenNameInUse(step.entry.name)) return;  // another operation is just writing it
  const std::shared_ptr<CopiedFolder>& folder = levels_.back();
  if (operation_.comments.TravelFrom(step.path)) {
    folder->commentFile = step.path;  // its entries travel with their files
    return;
  }
  if (!operation_.filter.Takes(step.entry, step.path)) {
    folder->leftBehind = true;
    return;
  }
  const std::string target = toNull_ ? target_ : AddBackslash(folder->target) + step.entry.name;
  const bool copyAhead = !toNull_ && !(IsMove() && sameVolume_) && MayCopySmallFile(operation_, step.entry);
  result_ = queue_.AddFile(
      {.folder = folder,
       .entry = step.entry,
       .copy = {.source = step.Held(), .target = target, .mayExist = !folder->made, .sourceGoes = IsMove()}},
      copyAhead);
}

void TreeCopy::Failed(const TreeStep& step) {
  if (Stops(result_ = queue_.Finish())) return;
  if (levels_.empty())
    leftBehind_ = true;
  else
    levels_.back()->leftBehind = true;
  if (operation_.flags & overwrite::kSkipUnreadable) return;
  const int answer = AskUser(operation_.host, FormatText(text::kCannotRead, ShortPath(step.path)),
                             LoadLangString(buttons::SkipCancel::kText));
  if (answer != buttons::SkipCancel::kSkip) result_ = kStopped;
}

CopyResult TreeCopy::BringQueued(const QueuedFile& file) {
  const CopyResult result = file.copy.done ? CopyAgain(operation_, file.copy)
                                           : BringFile(file.copy.source, file.entry, file.copy.target);
  if (result == kSkipped) file.folder->leftBehind = true;
  return result;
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

// A moved folder can only be removed after the sources in it are deleted, and those wait for the flush.
CopyResult TreeCopy::End(const std::shared_ptr<CopiedFolder>& folder) {
  if (!IsMove()) return Close(*folder);
  if (!sameVolume_ && !folder->over) {
    Entry target;
    if (Stat(folder->target, target) == 0) operation_.moved.AddFolder(target.volume, folder->target);
  }
  return operation_.moved.AfterDeletes([this, folder] { return Close(*folder); });
}

CopyResult TreeCopy::Close(CopiedFolder& folder) {
  CopyResult result = kDone;
  if (!folder.over) {
    if (IsMove()) {
      folder.leftBehind |= operation_.moved.Stopped() || operation_.moved.Stays(folder.source) ||
                           !folder.open->IsAt(folder.source) || !IsDirectory(folder.target);
      folder.leftBehind |= !folder.made && operation_.mirrors.BecameOne(folder.source, folder.target);
    }
    const bool emptied = IsMove() && !folder.leftBehind && MoveCommentsLeft(folder);
    operation_.comments.Save(folder.target);
    FinishTarget(folder);
    if (IsMove()) result = RemoveSource(folder, emptied);
  }
  if (folder.leftBehind) (folder.parent ? folder.parent->leftBehind : leftBehind_) = true;
  folder.open.reset();
  folder.held = {};
  return result;
}

// The description file goes with its last comment. What it holds beside comments goes along as a file where
// the target has none, else it stays: false.
bool TreeCopy::MoveCommentsLeft(const CopiedFolder& folder) {
  if (folder.commentFile.empty()) return true;
  operation_.comments.MovedRest(folder.source, folder.target);
  if (!operation_.comments.Save(folder.target) || !operation_.comments.Save(folder.source)) return false;
  const HeldPath file(folder.commentFile, folder.open);
  const std::string target = AddBackslash(folder.target) + file.Name();
  Entry entry;
  if (Stat(file.Reach(), entry) != 0) return true;
  return !PathExists(target) && operation_.moved.FlushAndDelete(BringFile(file, entry, target)) == kDone;
}

CopyResult TreeCopy::RemoveSource(CopiedFolder& folder, bool emptied) {
  if (emptied && RemoveDir(folder.held.Reach()) == 0) {
    operation_.comments.Forget(folder.source);
    operation_.comments.Moved(folder.source, folder.target);
    NoteDeletedDir(folder.source);
    return kDone;
  }
  operation_.comments.Save(folder.source);
  const bool expected = folder.leftBehind || !operation_.filter.TakesAll();
  folder.leftBehind = true;
  if (expected) return kDone;
  operation_.host.Beep(BeepKind::Warning);
  const int answer =
      operation_.host.Box({.text = FormatText(text::kFolderNotDeleted, ShortPath(folder.source)),
                           .buttons = BoxButtons::OkCancel,
                           .icon = BoxIcon::Warning});
  return answer == kOk ? kDone : kStopped;
}

// Gives a new folder the properties of its source, once. One that has taken its place gets nothing.
void TreeCopy::FinishTarget(CopiedFolder& folder) {
  if (std::exchange(folder.over, true) || !folder.made) return;
  OpenFolder target;
  Entry now;
  if (target.Open(folder.target) != 0 || target.Stat(now) != 0 || now.volume != folder.made->volume) return;
  const bool sameNumber = now.inode == folder.made->inode;
  if (sameNumber || !operation_.VolumeFacts(now.volume, folder.target).NumbersLast())
    CopyFolderProperties(*folder.open, folder.entry, style_, target);
}

}  // namespace

EntryResult CopyTree(Operation& operation, const HeldPath& source, std::string_view target) {
  const Nesting nesting = IsNullTarget(target)
                              ? Nesting::Apart
                              : NestingByMirror(source.Path(), target, operation.progress->StopToken());
  const CopyResult result = nesting == Nesting::Same     ? TellOntoItself(operation)
                            : nesting == Nesting::Inside ? TellIntoItself(operation, source.Path(), target)
                                                         : TreeCopy(operation, source, target).Run();
  return {result, 0, std::string(target)};
}
