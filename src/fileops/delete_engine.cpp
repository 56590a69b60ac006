#include "fileops/delete_engine.h"

#include <mutex>

#include "fileops/file_questions.h"
#include "fileops/file_texts.h"
#include "fileops/overwrite.h"
#include "fileops/parallel_delete.h"
#include "foundation/files/file_system.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/model/tree_cache.h"
#include "platform/folders.h"
#include "platform/trash.h"

namespace {

constexpr std::uint32_t kOwnerMayAll = 0700;

Ending AskMissing(Operation& operation, std::string_view path) {
  switch (AskUser(operation.host, FormatText(file_text::kFileNotFound, ShortPath(path)),
                  LoadLangString(buttons::SkipRetryAbort::kText))) {
    case buttons::SkipRetryAbort::kSkip:
      return kSkipped;
    case buttons::SkipRetryAbort::kRetry:
      return std::nullopt;
    default:
      return kCancelled;
  }
}

void NoteGone(Operation& operation, std::string_view path) {
  operation.comments.Forget(path);
  operation.comments.Deleted(path);
  NoteDeletedDir(path);
}

void ShowDone(Operation& operation, const DeleteRules& rules) {
  if (rules.files > 0)
    operation.progress->Percent(static_cast<int>(std::min(100.0, 100.0 * rules.done / rules.files)));
}

// Entry by entry, with all questions.
class TreeDelete {
 public:
  TreeDelete(Operation& operation, DeleteRules& rules) : operation_(operation), rules_(rules) {}
  CopyResult Run(std::string_view path);

 private:
  struct Level {
    std::uint32_t mode = 0;  // to be put back when the folder stays; 0: it was not changed
    bool mounted = false;
    bool stays = false;  // something in it was not deleted
    std::string commentFile;
  };
  CopyResult Take(const TreeStep& step, TreeWalk& walk);
  CopyResult DeleteFile(const std::string& path);
  void DeleteComments(const Level& level);
  void Open(const TreeStep& step, TreeWalk& walk);
  CopyResult Close(const TreeStep& step);

  Operation& operation_;
  DeleteRules& rules_;
  std::vector<Level> levels_;
  bool stays_ = false;  // the folder itself
};

CopyResult TreeDelete::Run(std::string_view path) {
  TreeWalk walk(path, {.stop = operation_.progress->StopToken()});
  while (const TreeStep* step = walk.Next()) {
    const CopyResult result = Take(*step, walk);
    if (Stops(result)) return result;
  }
  if (!operation_.GoOn()) return kAborted;
  return stays_ ? kSkipped : kDone;
}

CopyResult TreeDelete::Take(const TreeStep& step, TreeWalk& walk) {
  switch (step.kind) {
    case TreeStep::Folder:
      Open(step, walk);
      return kDone;
    case TreeStep::File:
      return DeleteFile(step.path);
    case TreeStep::FolderEnd:
      return Close(step);
    case TreeStep::Failed:
      if (!levels_.empty()) levels_.back().stays = true;
  }
  return kDone;
}

CopyResult TreeDelete::DeleteFile(const std::string& path) {
  if (IsCommentFile(path)) {
    levels_.back().commentFile = path;
    return kDone;
  }
  const CopyResult result = DeleteOneOf(operation_, path, rules_);
  if (result == kSkipped) levels_.back().stays = true;
  return result;
}

// The description file goes last and without a question, unless files stay that it describes.
void TreeDelete::DeleteComments(const Level& level) {
  if (level.stays || level.commentFile.empty()) return;
  (void)EraseFile(level.commentFile, rules_.recycle, true);
  ++rules_.done;
}

void TreeDelete::Open(const TreeStep& step, TreeWalk& walk) {
  Level& level = levels_.emplace_back();
  if (IsMounted(step.path)) {
    level.mounted = true;
    walk.SkipFolder();
  } else if ((step.entry.mode & kOwnerMayAll) != kOwnerMayAll &&
             SetMode(step.path, step.entry.mode | kOwnerMayAll) == 0) {
    // The user's own folder, which he could not empty otherwise.
    level.mode = step.entry.mode;
  }
}

CopyResult TreeDelete::Close(const TreeStep& step) {
  const Level level = levels_.back();
  levels_.pop_back();
  DeleteComments(level);
  const IoError error = level.mounted ? io::kInUse : RemoveDir(step.path);
  if (error == 0 || error == io::kNotFound) {
    NoteGone(operation_, step.path);
    return kDone;
  }
  (levels_.empty() ? stays_ : levels_.back().stays) = true;
  if (level.mode) (void)SetMode(step.path, level.mode);
  return AskFolderStays(operation_, step.path);
}

// The whole folder is one entry of the trash: it can be restored as it was.
bool TrashWhole(Operation& operation, std::string_view path, DeleteRules& rules, int files) {
  if (!operation.GoOn() || Trash(path) != 0) return false;
  rules.done += files;
  ShowDone(operation, rules);
  return true;
}

void Sweep(Operation& operation, std::string_view path, DeleteRules& rules) {
  std::mutex mutex;
  SweepTree(path, operation.progress->StopToken(), [&](int files) {
    std::lock_guard lock(mutex);
    rules.done += files;
    ShowDone(operation, rules);
  });
}

}  // namespace

CopyResult DeleteOneFile(Operation& operation, std::string_view path, bool recycle, bool quiet) {
  operation.progress->Text(LoadLangString(file_text::kDeleteCaption) + " " + ShortPath(path));
  Entry entry;
  for (bool asked = false;;) {
    if (!operation.GoOn()) return kAborted;
    IoError error = Stat(path, entry);
    if (error == io::kNotFound || error == io::kNoPath) {
      if (quiet || IsCommentFile(path)) return kSkipped;
      if (Ending ending = AskMissing(operation, path)) return *ending;
      continue;
    }
    // The attributes of a link are those of the file that it names.
    if (!asked && !error && !entry.link) {
      const CopyResult allowed = AskDeleteProtected(operation.host, path, entry.attr, operation.flags);
      if (allowed != kDone) return allowed;
    }
    asked = true;
    error = EraseFile(path, recycle, true);
    if (!error) {
      operation.comments.Deleted(path);
      return kDone;
    }
    if (Ending ending = AskUndeletable(
            operation, FormatText(error == io::kInUse || error == io::kDenied ? file_text::kAccessDenied
                                                                              : file_text::kCannotDelete,
                                  ShortPath(path))))
      return *ending;
  }
}

CopyResult DeleteOneOf(Operation& operation, std::string_view path, DeleteRules& rules) {
  const CopyResult result = DeleteOneFile(operation, path, rules.recycle);
  ++rules.done;
  ShowDone(operation, rules);
  return result;
}

CopyResult DeleteTree(Operation& operation, std::string_view path, DeleteRules& rules) {
  operation.progress->Text(LoadLangString(file_text::kDeleteCaption) + " " + ShortPath(path));
  if (!operation.GoOn()) return kAborted;
  int files = 0;
  if (!IsMounted(path) && !NeedsQuestions(path, operation.flags, operation.progress->StopToken(), files)) {
    if (rules.recycle) {
      if (TrashWhole(operation, path, rules, files)) {
        NoteGone(operation, path);
        return kDone;
      }
    } else {
      Sweep(operation, path, rules);
      if (Entry left; Stat(path, left) == io::kNotFound) {
        NoteGone(operation, path);
        return kDone;
      }
    }
  }
  return TreeDelete(operation, rules).Run(path);
}

CopyResult DeleteFolder(Operation& operation, std::string_view path, DeleteRules& rules) {
  if (!operation.GoOn()) return kAborted;
  const IoError error = RemoveDir(path);
  if (!error) {
    NoteGone(operation, path);
    return kDone;
  }
  if (error != io::kNotEmpty) return AskFolderStays(operation, path);
  if (!rules.foldersWithoutAsking) {
    switch (AskUser(operation.host, FormatText(file_text::kFolderNotEmpty, ShortPath(path)),
                    LoadLangString(buttons::OneAllSkip::kDeleteText))) {
      case buttons::OneAllSkip::kThisOne:
        break;
      case buttons::OneAllSkip::kAll:
        rules.foldersWithoutAsking = true;
        break;
      case buttons::OneAllSkip::kSkip:
        return kSkipped;
      default:
        return kCancelled;
    }
  }
  return DeleteTree(operation, path, rules);
}
