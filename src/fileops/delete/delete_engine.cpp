#include "fileops/delete/delete_engine.h"

#include <mutex>
#include <set>

#include "fileops/copy/file_questions.h"
#include "fileops/delete/parallel_delete.h"
#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/make_and_erase.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/tree/tree_cache.h"
#include "platform/desktop/trash.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"

namespace {

Ending AskMissing(Operation& operation, std::string_view path) {
  switch (AskUser(operation.host, FormatText(text::kNamedFileNotFound, ShortPath(path)),
                  LoadLangString(buttons::SkipRetryAbort::kText))) {
    case buttons::SkipRetryAbort::kSkip:
      return kSkipped;
    case buttons::SkipRetryAbort::kRetry:
      return std::nullopt;
    default:
      return kStopped;
  }
}

void NoteGone(Operation& operation, const HeldPath& folder) {
  const std::string& path = folder.Path();
  operation.comments.Pin(folder);
  operation.comments.Forget(path);
  operation.comments.Deleted(path);
  NoteDeletedDir(path);
}

void ShowDone(Operation& operation, const DeleteRules& rules) {
  if (rules.files > 0)
    operation.progress->Percent(static_cast<int>(std::min(100.0, 100.0 * rules.done / rules.files)));
}

CopyResult AskIsTrash(Operation& operation, std::string_view path) {
  using Buttons = buttons::SkipCancel;
  const int answer = AskUser(operation.host, FormatText(text::kIsTrash, ShortPath(path)),
                             LoadLangString(Buttons::kText), BeepKind::Warning);
  return answer == Buttons::kSkip ? kSkipped : kStopped;
}

IoError StatInPlace(const HeldPath& path, Entry& entry) {
  return path.InPlace() ? Stat(path.Reach(), entry) : io::kNoPath;
}

// `allowed`: the user has agreed to delete this protected file. One that has taken its place is asked about
// anew.
CopyResult DeleteFile(Operation& operation, const HeldPath& held, bool recycle, bool quiet,
                      std::optional<Entry> allowed = {}) {
  const std::string& path = held.Path();
  operation.progress->Text(LoadLangString(text::kDeleteAction) + " " + ShortPath(path));
  for (Entry entry;;) {
    if (!operation.GoOn()) return kStopped;
    IoError error = StatInPlace(held, entry);
    if (error == io::kNotFound || error == io::kNoPath) {
      if (quiet || IsCommentFile(path)) return kSkipped;
      if (Ending ending = AskMissing(operation, path)) return *ending;
      continue;
    }
    entry.name.clear();  // Stat does not show a dot file as hidden: its attributes are all its own
    if (!error && IsProtected(entry, operation.flags) && !(allowed && StillThere(held.Reach(), *allowed))) {
      allowed.emplace();
      (void)StatItself(held.Reach(), *allowed);
      const CopyResult answer = AskDeleteProtected(operation.host, path, entry.attr, operation.flags);
      if (answer != kDone) return answer;
      continue;
    }
    error = EraseFile(held.Reach(), recycle);
    if (!error) {
      operation.comments.Pin(held);
      operation.comments.Deleted(path);
      return kDone;
    }
    if (recycle && TouchesTrash(held.Reach())) return AskIsTrash(operation, path);
    if (recycle && error == io::kNotSupported) {
      Entry asked;
      (void)StatItself(held.Reach(), asked);
      const CopyResult answer =
          AskToDelete(operation, text::kNoTrashDeleteForGood, path, operation.deletesForGood);
      if (answer != kDone) return answer;
      recycle = !StillThere(held.Reach(), asked);
      continue;
    }
    if (Ending ending = AskUndeletable(operation, FormatText(TextOfDeleteError(error), ShortPath(path))))
      return *ending;
  }
}

CopyResult Counted(Operation& operation, DeleteRules& rules, CopyResult result) {
  ++rules.done;
  ShowDone(operation, rules);
  return result;
}

// The answer is about this folder, not about one that takes its place meanwhile.
CopyResult AskToDeleteFolder(Operation& operation, int text, const HeldPath& folder, bool& all) {
  OpenFolder asked;
  if (asked.Open(folder) != 0) return AskFolderStays(operation, folder.Path());
  const CopyResult answer = AskToDelete(operation, text, folder.Path(), all);
  return answer != kDone || asked.IsAt(folder.Path()) ? answer : AskFolderStays(operation, folder.Path());
}

CopyResult DeleteForGood(Operation& operation, const HeldPath& folder, DeleteRules& rules) {
  const CopyResult answer =
      AskToDeleteFolder(operation, text::kNoTrashDeleteForGood, folder, operation.deletesForGood);
  if (answer != kDone) return answer;
  DeleteRules forGood = rules;
  forGood.recycle = false;
  const CopyResult result = DeleteTree(operation, folder, forGood);
  rules.done = forGood.done;
  return result;
}

// The whole folder is one entry of the trash: it can be restored as it was.
CopyResult TrashWhole(Operation& operation, const HeldPath& folder, DeleteRules& rules, int files) {
  if (!operation.GoOn()) return kStopped;
  const IoError error = folder.InPlace() ? Trash(folder.Reach()) : io::kNoPath;
  if (error == io::kNotSupported) return DeleteForGood(operation, folder, rules);
  if (error != 0) return AskFolderStays(operation, folder.Path());
  NoteGone(operation, folder);
  rules.done += files;
  ShowDone(operation, rules);
  return kDone;
}

// The user's answers about a tree. All are asked for before anything of it goes into the trash.
struct TrashAnswers {
  std::set<std::string, std::less<>> staying;         // skipped files, mounts, and the folders around them
  std::map<std::string, Entry, std::less<>> allowed;  // protected files
  int files = 0;
};

CopyResult AskBeforeTrash(Operation& operation, const HeldPath& folder, TrashAnswers& answers) {
  for (TreeWalk walk(folder, {.stop = operation.progress->StopToken()});
       const TreeStep* step = walk.Next();) {
    bool stays = step->kind == TreeStep::Folder && walk.Folder()->IsMounted();
    if (stays) walk.SkipFolder();
    answers.files += step->kind == TreeStep::File;
    if (step->kind == TreeStep::File && IsProtected(step->entry, operation.flags) &&
        !IsCommentFile(step->path)) {
      const CopyResult answer =
          AskDeleteProtected(operation.host, step->path, step->entry.OwnAttributes(), operation.flags);
      if (Stops(answer)) return answer;
      stays = answer == kSkipped;
      if (!stays) answers.allowed.emplace(step->path, step->entry);
    }
    std::string_view path = step->path;
    for (int depth = step->depth; stays && depth >= 0; --depth, path = DelBackslash(FolderOf(path)))
      answers.staying.emplace(path);
  }
  return operation.GoOn() ? kDone : kStopped;
}

bool HoldsOneEntry(const OpenFolder& folder) {
  constexpr std::size_t kWithDots = 3;
  DirReader reader;
  return reader.Open(folder, true) == 0 && reader.Count() == kWithDots;
}

// Deletes a tree entry by entry, with all questions. A folder in which nothing stays goes into the trash as a
// whole.
class TreeDelete {
 public:
  TreeDelete(Operation& operation, DeleteRules& rules, TrashAnswers answers = {})
      : operation_(operation), rules_(rules), answers_(std::move(answers)) {}
  CopyResult Run(const HeldPath& folder);

 private:
  struct Level {
    bool mounted = false;
    bool whole = false;   // goes into the trash at its end
    bool stays = false;   // something in it was not deleted
    bool untold = false;  // of which the user has not heard
    std::string commentFile;
  };
  CopyResult Take(const TreeStep& step, TreeWalk& walk);
  CopyResult TakeFile(const TreeStep& step);
  void Open(const TreeStep& step, TreeWalk& walk);
  CopyResult Close(const Level& level, const TreeStep& step, const OpenFolder& folder);

  Operation& operation_;
  DeleteRules& rules_;
  const TrashAnswers answers_;
  std::vector<Level> levels_{1};  // the first one stands for the folder around the tree
};

CopyResult TreeDelete::Run(const HeldPath& folder) {
  TreeWalk walk(folder, {.stop = operation_.progress->StopToken()});
  while (const TreeStep* step = walk.Next()) {
    const CopyResult result = Take(*step, walk);
    if (Stops(result)) return result;
    if (result == kSkipped) levels_.back().stays = true;
    if (step->kind == TreeStep::Failed) levels_.back().untold = true;
  }
  if (!operation_.GoOn()) return kStopped;
  return levels_.front().stays ? kSkipped : kDone;
}

CopyResult TreeDelete::Take(const TreeStep& step, TreeWalk& walk) {
  switch (step.kind) {
    case TreeStep::Folder:
      Open(step, walk);
      return kDone;
    case TreeStep::File:
      return TakeFile(step);
    case TreeStep::FolderEnd: {
      const Level level = std::move(levels_.back());
      levels_.pop_back();
      return Close(level, step, *walk.Folder());
    }
    case TreeStep::Failed:
      break;
  }
  return kSkipped;
}

CopyResult TreeDelete::TakeFile(const TreeStep& step) {
  const HeldPath file = step.Held();
  if (!file.InPlace() || answers_.staying.contains(step.path)) return Counted(operation_, rules_, kSkipped);
  if (step.depth > 0 && IsCommentFile(step.path)) {
    levels_.back().commentFile = step.entry.name;
    return kDone;
  }
  const auto allowed = answers_.allowed.find(step.path);
  return Counted(operation_, rules_,
                 DeleteFile(operation_, file, rules_.recycle, false,
                            allowed == answers_.allowed.end() ? std::optional<Entry>() : allowed->second));
}

void TreeDelete::Open(const TreeStep& step, TreeWalk& walk) {
  Level& level = levels_.emplace_back();
  level.mounted = walk.Folder()->IsMounted();
  level.whole = rules_.recycle && !answers_.staying.contains(step.path);
  if (level.mounted || level.whole)
    walk.SkipFolder();
  else
    walk.Folder()->Unlock();
}

CopyResult TreeDelete::Close(const Level& level, const TreeStep& step, const OpenFolder& folder) {
  const HeldPath held = step.Held();
  if (!held.InPlace()) return kSkipped;
  if (level.whole && !level.mounted) return TrashWhole(operation_, held, rules_, 0);
  // The description file goes last and without a question, unless files stay or have come that it describes.
  if (!level.commentFile.empty() && HoldsOneEntry(folder) && folder.IsAt(step.path)) {
    (void)EraseFile(folder.Reach(level.commentFile), rules_.recycle);
    ++rules_.done;
  }
  const IoError error = level.mounted ? io::kInUse : RemoveDir(held.Reach());
  if (error != 0 && error != io::kNotFound)
    return level.stays && !level.untold ? kSkipped : AskFolderStays(operation_, step.path);
  NoteGone(operation_, held);
  return kDone;
}

CopyResult TrashTree(Operation& operation, const HeldPath& folder, DeleteRules& rules) {
  OpenFolder asked;
  if (asked.Open(folder) != 0) return AskFolderStays(operation, folder.Path());
  TrashAnswers answers;
  if (const CopyResult result = AskBeforeTrash(operation, folder, answers); Stops(result)) return result;
  if (!asked.IsAt(folder.Path())) return AskFolderStays(operation, folder.Path());
  if (answers.staying.empty()) return TrashWhole(operation, folder, rules, answers.files);
  return TreeDelete(operation, rules, std::move(answers)).Run(folder);
}

// Deletes the tree with several threads. True: the folder is gone. A pause ends it early, since its threads
// do not wait; what is left is then deleted entry by entry, after a new look.
bool Sweep(Operation& operation, const HeldPath& folder, DeleteRules& rules) {
  std::mutex mutex;
  std::stop_source stop;
  const std::stop_callback cancelled(operation.progress->StopToken(), [&] { stop.request_stop(); });
  const auto heedPause = [&] {
    if (operation.progress->State().paused) stop.request_stop();
  };
  heedPause();
  SweepTree(folder, stop.get_token(), [&](int files) {
    heedPause();
    std::lock_guard lock(mutex);
    rules.done += files;
    ShowDone(operation, rules);
  });
  if (Entry left; Stat(folder.Reach(), left) != io::kNotFound) return false;
  NoteGone(operation, folder);
  return true;
}

}  // namespace

CopyResult AskToDelete(Operation& operation, int text, std::string_view path, bool& all) {
  using Buttons = buttons::OneAllSkip;
  if (all) return kDone;
  const int answer =
      AskUser(operation.host, FormatText(text, ShortPath(path)), LoadLangString(Buttons::kDeleteText));
  all = answer == Buttons::kAll;
  if (all || answer == Buttons::kThisOne) return kDone;
  return answer == Buttons::kSkip ? kSkipped : kStopped;
}

CopyResult DeleteOneFile(Operation& operation, const HeldPath& path, bool recycle, bool quiet) {
  return DeleteFile(operation, path, recycle, quiet);
}

CopyResult DeleteOneOf(Operation& operation, const HeldPath& path, DeleteRules& rules) {
  return Counted(operation, rules, DeleteOneFile(operation, path, rules.recycle));
}

CopyResult DeleteTree(Operation& operation, const HeldPath& path, DeleteRules& rules) {
  operation.progress->Text(LoadLangString(text::kDeleteAction) + " " + ShortPath(path.Path()));
  if (!operation.GoOn()) return kStopped;
  if (!path.InPlace()) return AskFolderStays(operation, path.Path());
  if (rules.recycle && TouchesTrash(path.Reach())) return AskIsTrash(operation, path.Path());
  int files = 0;
  const bool asks = NeedsQuestions(path, operation.flags, operation.progress->StopToken(), files);
  if (rules.recycle)
    return asks ? TrashTree(operation, path, rules) : TrashWhole(operation, path, rules, files);
  if (!asks && Sweep(operation, path, rules)) return kDone;
  return operation.GoOn() ? TreeDelete(operation, rules).Run(path) : kStopped;
}

CopyResult DeleteFolder(Operation& operation, const HeldPath& path, DeleteRules& rules) {
  if (!operation.GoOn()) return kStopped;
  if (rules.recycle && TouchesTrash(path.Reach())) return AskIsTrash(operation, path.Path());
  const IoError error = path.InPlace() ? RemoveDir(path.Reach()) : io::kNoPath;
  if (!error) {
    NoteGone(operation, path);
    return kDone;
  }
  if (error != io::kNotEmpty) return AskFolderStays(operation, path.Path());
  const CopyResult answer =
      AskToDeleteFolder(operation, text::kFolderNotEmpty, path, rules.foldersWithoutAsking);
  return answer == kDone ? DeleteTree(operation, path, rules) : answer;
}
