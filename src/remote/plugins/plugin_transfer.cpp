#include "remote/plugins/plugin_transfer.h"

#include <algorithm>

#include "fileops/copy/file_questions.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/tree/tree_cache.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"
#include "platform/paths.h"
#include "remote/connections/boxes.h"
#include "remote/plugins/plugin_path.h"
#include "remote/tree_transfer.h"

namespace fsplugin {
namespace {

using Match = remote::NameList::Match;

constexpr std::int64_t kLargestShown = std::int64_t{1} << 48;  // sizes are the plug-in's word
constexpr std::uint32_t kForAll = overwrite::kAll | overwrite::kSkipExisting | overwrite::kOlder;

CopyResult EndOf(FileResult result) {
  return result == FileResult::Done ? kDone : result == FileResult::Aborted ? kStopped : kFailed;
}

CopyResult DoneIf(bool done) {
  return done ? kDone : kFailed;
}

bool Exists(FileResult result) {
  return result == FileResult::Exists || result == FileResult::Resumable;
}

FileFacts FactsOf(const FileData& entry) {
  return {entry.DateTime, entry.SizeForSum()};
}

FileFacts FactsOf(const Entry& entry) {
  return FactsAt(entry.modified, static_cast<std::int64_t>(entry.size));
}

std::string ParentOf(std::string_view path) {
  return std::string(DelBackslash(FolderOf(path)));
}

CopyFlags WithExistence(CopyFlags flags, const TargetState& target) {
  flags.existsSameCase = target.match == Match::Exact;
  flags.existsOtherCase = target.match == Match::OtherCase;
  return flags;
}

// A plug-in that cannot remove folders has none of its own.
CopyResult RemoveMovedFolder(PluginUse& plugin, const WalkStep& step, CopyResult inside) {
  return inside == kDone && plugin.Functions().FsRemoveDir ? DoneIf(plugin.RemoveDir(step.path)) : inside;
}

bool IsOnMedium(const std::string& path) {
  File file;
  return file.Open(path, Access::Read) == 0 && file.Flush() == 0;
}

void TellTransferError(PluginUse& plugin, OperationHost& host, std::string_view path, int failure) {
  host.Box({plugin.WithReason(TextAbout(failure, DisplayName(path))), LoadLangString(failure), BoxButtons::Ok,
            BoxIcon::Error});
}

}  // namespace

// What all directions share

CopyResult PluginTransfer::Bring(const OneFile& file, std::string target) {
  size_ = std::min(file.facts.size, kLargestShown);
  operation_.FileBegins(size_);
  const CopyResult end = TryAndAsk(file, target);
  operation_.FileEnds(size_, end == kDone);
  if (end == kDone) spared_.insert(std::move(target));
  return end == kFailed && !operation_.progress->GoOn() ? kStopped : end;
}

CopyResult PluginTransfer::TryAndAsk(const OneFile& file, std::string& target) {
  for (;;) {
    operation_.progress->Names(DisplayName(file.source), DisplayName(target));
    const FileResult result = file.attempt(target, {.move = Moves()});
    if (!Exists(result)) return EndOf(result);
    const bool asks = !(operation_.flags & kForAll) || spared_.contains(target);
    const FileFacts shown = file.factsOf(target);
    const OverwriteAnswer answer = Ask(file, target, result == FileResult::Resumable);
    if (answer == kNewName) continue;
    if (answer == kSkip) return kSkipped;
    if (answer == kEscape || answer == kCancelAll) return kStopped;
    if (const CopyResult leave = file.mayReplace ? file.mayReplace(target) : kDone; leave != kDone)
      return leave;
    if (asks && !file.isStill(target, shown) && spared_.insert(target).second) continue;
    const bool resume = answer == kAppend;
    return EndOf(file.attempt(target, {.overwrite = !resume, .resume = resume, .move = Moves()}));
  }
}

OverwriteAnswer PluginTransfer::Ask(const OneFile& file, std::string& target, bool resumable) {
  std::uint32_t once = operation_.flags & overwrite::kSkipExisting;
  std::uint32_t& flags = spared_.contains(target) ? once : operation_.flags;
  if (flags & overwrite::kAll) return kOverwrite;
  OverwriteOptions options{.offerResume = resumable, .source = file.facts, .target = file.factsOf(target)};
  options.target->size = std::max<std::int64_t>(options.target->size, 0);
  if (IsPluginFsPath(target))
    options.withNewName = [](std::string_view old, std::string_view typed) {
      return ResolvePath(FolderOf(old), typed);
    };
  const OverwriteAnswer answer = AskOverwrite(operation_.host, file.source, target, flags, options);
  if (answer == kOverwriteAll) operation_.flags |= overwrite::kAll;
  operation_.flags |= once;
  return answer;
}

void PluginTransfer::Follow(PluginUse& plugin, int part, int parts) {
  plugin.caller.onPercent = [=, this](int percent) {
    operation_.FileGoesOn(size_, size_ * (part * 100 + percent) / (parts * 100));
  };
}

// Downloads

CopyResult PluginDownload::Download(const std::string& path, const FileData& entry, std::string_view folder,
                                    const std::string& name) {
  Follow(plugin_);
  EntryTarget target;
  const auto make = [&](const WalkStep& step, EntryTargets::Kind kind) {
    const std::string local = LocalName(name + std::string(step.below));
    return targets_.Make(folder, local, kind, target) == 0 ? kDone : target.told ? kSkipped : kFailed;
  };
  const auto file = [&](const WalkStep& step) {
    const CopyResult made = step.entry.IsDir() ? kFailed : make(step, EntryTargets::kFile);
    return made == kDone ? DownloadFile(step, target.path) : made;
  };
  const auto enter = [&](const WalkStep& step) { return make(step, EntryTargets::kFolder); };
  const auto leave = [&](const WalkStep& step, CopyResult inside) {
    return Moves() ? RemoveMovedFolder(plugin_, step, inside) : inside;
  };
  return WalkEntry(plugin_, path, entry, {file, enter, leave});
}

// The plug-in is handed an existing file only to resume it.
CopyResult PluginDownload::DownloadFile(const WalkStep& step, std::string local) {
  Entry old;
  if (PlainName(NameOf(local)) != NameOf(local) && StatItself(local, old) != 0) remote::CanCreate(local);
  const auto attempt = [&](const std::string& target, CopyFlags flags) {
    if (!CheckTargetFolder(operation_.host, operation_.targetFolders, target)) return FileResult::Aborted;
    if (flags.overwrite) return Replace(step, target, old);
    if (flags.resume) return StillThere(target, old) ? Fetch(step, target, flags) : FileResult::Failed;
    if (StatItself(target, old = {}) == 0)
      return old.IsFolder() && !old.link ? FileResult::Failed
             : MayResume(step, old)      ? FileResult::Resumable
                                         : FileResult::Exists;
    const FileResult result = Fetch(step, target, flags);
    return Exists(result) && StatItself(target, old) ? FileResult::Failed : result;
  };
  const auto mayReplace = [&](const std::string& target) {
    Entry now;
    return old.link || Stat(target, now)
               ? kDone
               : AskOverwriteProtected(operation_.host, target, now.OwnAttributes(), operation_.flags);
  };
  const auto factsOf = [&](const std::string&) { return FactsOf(old); };
  const auto isStill = [&](const std::string& target, const FileFacts&) { return StillThere(target, old); };
  const CopyResult end =
      Bring({step.path, FactsOf(step.entry), attempt, factsOf, isStill, mayReplace}, local);
  return sourceLost_ ? kStopped : end;
}

// In a move the plug-in deletes the source itself. So the first cut file ends it: on a full disk all others
// would go the same way.
FileResult PluginDownload::Fetch(const WalkStep& step, const std::string& local, CopyFlags flags) {
  const FileResult result = plugin_.Get(step.path, step.entry, local, flags);
  if (result != FileResult::Cut || !Moves()) return result;
  sourceLost_ = true;
  Warn(operation_.host, FormatText(text::kPluginBroughtLess, DisplayName(step.path), DisplayName(local)));
  return result;
}

// Plug-ins tell only of an existing file whether they can resume it. They get an empty one of its size: some
// write before they look.
bool PluginDownload::MayResume(const WalkStep& step, const Entry& old) {
  const bool shorter = step.entry.Size < 0 || static_cast<std::int64_t>(old.size) < step.entry.Size;
  if ((operation_.flags & kForAll) || old.link || !old.IsPlainFile() || !shorter) return false;
  TempFile standIn;
  return standIn.Create() == 0 && standIn.Contents().SetSize(old.size) == 0 &&
         plugin_.Get(step.path, step.entry, standIn.Path(), {}) == FileResult::Resumable;
}

FileResult PluginDownload::Replace(const WalkStep& step, const std::string& local, const Entry& old) {
  constexpr std::uint32_t kRights = 0777;
  const std::string beside = HiddenNameBeside(local);
  const FileResult result = Fetch(step, beside, {.overwrite = true, .move = Moves()});
  if (sourceLost_) return result;
  if (result == FileResult::Done && IsOnMedium(beside)) {
    if (!old.link && old.IsPlainFile()) (void)SetMode(beside, old.mode & kRights);
    if (!ChangedSince(local, old) && ::Replace(beside, local, true) == 0) return result;
  }
  // In a move the source may be gone, whatever the plug-in has said.
  Entry fetched;
  const bool mayBeWhole =
      StatItself(beside, fetched) == 0 &&
      (result == FileResult::Done || !IsCut(static_cast<std::int64_t>(fetched.size), step.entry));
  if (Moves() && (mayBeWhole || plugin_.CallWasLeft()))
    Warn(operation_.host,
         FormatText(plugin_.CallWasLeft() ? text::kPluginHasNotReturned : text::kOldFileNotReplaced,
                    DisplayName(step.path), DisplayName(beside)));
  else
    (void)Remove(beside, true);
  return result == FileResult::Aborted ? result : FileResult::Failed;
}

// Uploads

CopyResult PluginUpload::Upload(const std::string& local, const std::string& target, std::string_view base) {
  Follow(plugin_);
  std::vector<CopyResult> ends = {
      DoneIf(targets_.MakeIfMissing(ParentOf(target), base))};  // one for each level
  TreeWalk walk(local);
  std::size_t start = 0;
  for (const TreeStep* step; ends.front() == kDone && (step = walk.Next());) {
    if (step->depth == 0) start = step->path.size();
    const std::string remote = target + step->path.substr(start);
    CopyResult end = kFailed;
    if (step->kind == TreeStep::File) end = UploadFile(step->path, remote);
    if (step->kind == TreeStep::Folder) {
      ends.push_back(end = DoneIf(targets_.Make(remote)));
      if (end != kDone) walk.SkipFolder();
    }
    if (step->kind == TreeStep::FolderEnd) {
      end = std::max(ends.back(), DoneIf(step->complete));
      ends.pop_back();
      if (Moves() && end == kDone) end = DoneIf(RemoveDir(step->Held().Reach()) == 0);
      if (Moves() && end == kDone) NoteDeletedDir(step->path);
    }
    if (end == kStopped || !plugin_.GoOn()) return kStopped;
    ends.back() = std::max(ends.back(), end);
  }
  return plugin_.GoOn() ? ends.front() : kStopped;
}

CopyResult PluginUpload::UploadFile(const std::string& local, const std::string& target) {
  Entry source;
  if (Stat(local, source)) return kFailed;
  const auto attempt = [&](std::string& path, CopyFlags flags) {
    const std::optional<TargetState> there = targets_.StateOf(path);
    if (!there) return FileResult::Failed;
    flags.overwrite |= flags.resume;
    const FileResult result = plugin_.Put(local, path, WithExistence(flags, *there));
    if (result == FileResult::Done) targets_.NoteWritten(path, FactsOf(source));
    return result;
  };
  return Bring({local, FactsOf(source), attempt, std::bind_front(&TargetFolders::Facts, &targets_),
                std::bind_front(&TargetFolders::IsStill, &targets_)},
               target);
}

// Copies

bool PluginCopy::IsPossible(const PluginUse& from, const PluginUse& to) {
  return from.SameAs(to) ? from.Functions().FsRenMovFile != nullptr
                         : from.Functions().FsGetFile && to.Functions().FsPutFile;
}

CopyResult PluginCopy::Copy(const std::string& path, const FileData& entry, const std::string& target,
                            std::string_view base) {
  const std::string inSource = RootOf(path) + target.substr(RootOf(target).size());
  if (from_.SameAs(to_) && inSource == path && Moves()) return kDone;
  if (from_.SameAs(to_) && (inSource == path || (entry.IsDir() && IsOrLiesIn(inSource, path)))) {
    inSource == path ? TellOntoItself(operation_) : TellIntoItself(operation_, path, target);
    return kStopped;
  }
  if (!targets_.MakeIfMissing(ParentOf(target), base)) return to_.GoOn() ? kFailed : kStopped;
  const auto file = [&](const WalkStep& step) { return CopyFile(step, target + std::string(step.below)); };
  const auto enter = [&](const WalkStep& step) {
    return DoneIf(targets_.Make(target + std::string(step.below)));
  };
  const auto leave = [&](const WalkStep& step, CopyResult inside) {
    if (!Moves()) return inside;
    return RemoveMovedFolder(from_, step, std::max(inside, DoneIf(DeleteMovedFrom(step.path).empty())));
  };
  return WalkEntry(from_, path, entry, {file, enter, leave});
}

CopyResult PluginCopy::CopyFile(const WalkStep& step, const std::string& target) {
  WorkFolder fetched;
  const auto attempt = [&](std::string& path, CopyFlags flags) {
    const std::optional<TargetState> there = targets_.StateOf(path);
    if (!there) return FileResult::Failed;
    FileResult result = FileResult::Exists;
    if (from_.SameAs(to_)) {
      Follow(from_);
      const bool itself = FsPluginRemotePath(path) == FsPluginRemotePath(step.path);  // after "Rename"
      result = itself ? FileResult::Failed : from_.RenMov(step.path, step.entry, path, flags);
    } else if (flags.overwrite || there->match != Match::Exact) {
      result = CopyViaTempFile(step, path, WithExistence({.overwrite = flags.overwrite}, *there), fetched);
    }
    if (result == FileResult::Done) targets_.NoteWritten(path, FactsOf(step.entry));
    return result;
  };
  if (step.entry.IsDir() && !from_.SameAs(to_)) return kFailed;  // a link to a folder
  return Bring({step.path, FactsOf(step.entry), attempt, std::bind_front(&TargetFolders::Facts, &targets_),
                std::bind_front(&TargetFolders::IsStill, &targets_)},
               target);
}

// `fetched` holds the file once it has come whole, for a second try.
FileResult PluginCopy::CopyViaTempFile(const WalkStep& step, std::string& target, CopyFlags flags,
                                       WorkFolder& fetched) {
  const std::string name = "\\" + LocalName(step.entry.Name);
  if (fetched.Path().empty()) {
    WorkFolder folder = WorkFolder::Create();
    if (folder.Path().empty()) return FileResult::Failed;
    Follow(from_, 0, 2);
    const FileResult result = from_.Get(step.path, step.entry, folder.Path() + name, {.overwrite = true});
    if (result != FileResult::Done) return Exists(result) ? FileResult::Failed : result;
    fetched = std::move(folder);
  }
  Follow(to_, 1, 2);
  const TargetState before = targets_.StateOf(target).value_or(TargetState());
  const FileResult result = to_.Put(fetched.Path() + name, target, flags);
  if (result != FileResult::Done || !Moves()) return Exists(result) ? FileResult::Exists : result;
  Entry copy;
  if (Stat(fetched.Path() + name, copy)) return FileResult::Failed;
  moved_.push_back({.source = step.path,
                    .target = target,
                    .sent = {.Name = step.entry.Name, .Size = static_cast<std::int64_t>(copy.size)},
                    .listed = {step.entry.DateTime, step.entry.Size},
                    .before = before});
  return result;
}

bool PluginCopy::Moved::IsUnchanged(const TargetState& source) const {
  return source.match == Match::Exact && LookAlike(source.facts, listed);
}

// What looks just like the file that was there before proves nothing. It may even be the source, when both
// plug-ins show one store.
bool PluginCopy::Moved::HasArrived(const TargetState& now) const {
  const bool untouched = now.match == before.match && LookAlike(now.facts, before.facts);
  return now.match != Match::None && !untouched && !IsCut(now.facts.size, sent);
}

std::string PluginCopy::DeleteMoved() {
  return DeleteMovedFrom({});
}

std::string PluginCopy::DeleteMovedFrom(std::string_view folder) {
  auto first = moved_.end();
  while (first != moved_.begin() && IsOrLiesIn(first[-1].source, folder)) targets_.Forget((--first)->target);
  TargetFolders sources(from_);
  std::string stays;
  for (auto each = first; each != moved_.end(); ++each) {
    const bool arrived = each->HasArrived(targets_.StateOf(each->target).value_or(TargetState()));
    const bool unchanged = each->IsUnchanged(sources.StateOf(each->source).value_or(TargetState()));
    if (!(arrived && unchanged && from_.DeleteFile(each->source)) && stays.empty()) stays = each->source;
  }
  moved_.erase(first, moved_.end());
  return stays;
}

// Single files

FileResult FsPluginGetFile(PluginUse& plugin, const std::string& path, const FileData& entry,
                           const std::string& local) {
  plugin.caller.progress.Text(LoadLangString(text::kDownload));
  plugin.caller.progress.Names(DisplayName(path), DisplayName(local));
  FileResult result;
  {
    const StatusFrame status(plugin, FolderOf(path), FS_OP_GET_ONE);
    result = plugin.Get(path, entry, local, {});
  }
  if (result != FileResult::Done && result != FileResult::Aborted && plugin.caller.host)
    TellTransferError(plugin, *plugin.caller.host, path, text::kDownloadError);
  return result;
}

CopyResult FsPluginPutFile(PluginUse& plugin, OperationHost& host, const std::string& local,
                           const std::string& path, FileData& taken) {
  plugin.caller.progress.Text(LoadLangString(text::kUpload));
  plugin.caller.progress.Names(DisplayName(local), DisplayName(path));
  const StatusFrame status(plugin, FolderOf(path), FS_OP_PUT_ONE);
  std::string target = path;
  FileResult result;
  constexpr int kMostQuestions = 2;  // some plug-ins tell another date each time
  for (int asked = 0;; ++asked) {
    const std::optional<FileData> now = plugin.LookAt(path);
    const bool changed = now && asked < kMostQuestions && !LookAlike(FactsOf(*now), FactsOf(taken));
    const bool agreed = now || asked > 0;  // to replace what is there
    if (!changed) result = plugin.Put(local, target, {.overwrite = agreed, .existsSameCase = true});
    if (!changed && (agreed || !Exists(result))) break;
    const std::string question = changed ? FormatText(text::kRemoteFileChanged, DisplayName(path))
                                         : LoadLangString(text::kOverwriteHeading) + ShortPath(path) + "\r" +
                                               LoadLangString(text::kWithFileHeading) + ShortPath(local);
    if (remote::AskYesNo(host, question, "Zarvane") != kYes) return kSkipped;
    if (now) taken = *now;
  }
  if (result == FileResult::Done) taken = plugin.LookAt(path).value_or(taken);
  if (result != FileResult::Done && result != FileResult::Aborted)
    TellTransferError(plugin, host, local, text::kErrorUploading);
  return EndOf(result);
}

}  // namespace fsplugin
