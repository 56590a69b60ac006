#include "fileops/guards/moved_sources.h"

#include <algorithm>
#include <utility>

#include "fileops/copy/file_questions.h"
#include "fileops/job/overwrite.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/write_errors.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"
#include "platform/files/open_limit.h"

namespace {

constexpr std::size_t kMostFiles = 8192, kComparedAtOnce = 128 << 10;
constexpr std::uint64_t kMostBytes = 64 << 20;
constexpr int kMostOpenFolders = 128, kLongestWaitMs = 3000;
// Of TryDelete, beside the errors of deleting.
constexpr IoError kSourceGone = -1, kSourceChanged = -2, kCopyChanged = -3;

int TextOf(IoError error) {
  return error == kSourceChanged ? text::kChangedSinceCopied
         : error == kCopyChanged ? text::kCopyIsGone
                                 : TextOfDeleteError(error);
}

// A caching FUSE volume that takes a file for empty reads nothing of it, but asks the real one when it
// renames it.
IoError RemoveIfEmpty(const std::string& file) {
  const std::string aside = HiddenNameBeside(file);
  if (Rename(file, aside) != 0) return Remove(file, true);
  Entry now;
  const IoError error = StatItself(aside, now) == 0 && now.size == 0 ? Remove(aside, true) : kSourceChanged;
  if (error) (void)Rename(aside, file);
  return error;
}

}  // namespace

CopyResult MovedSources::Add(CopiedFile file) {
  // To open a pipe or device can already make it act; their folder holds all there is to flush.
  NoteUnflushed(file.copy.volume, file.copy.IsPlainFile() ? file.target : std::string(FolderOf(file.target)));
  NoteHardLink(file);
  bytes_ += file.from.size;
  const auto isFile = [](const Waiting& each) { return !each.step; };
  const auto last = std::find_if(waiting_.rbegin(), waiting_.rend(), isFile);
  openFolders_ += last == waiting_.rend() || last->file.source.Folder() != file.source.Folder();
  // Its question comes before those about later files.
  const bool asks = IsProtected(file.from, operation_.flags);
  waiting_.push_back({.file = std::move(file), .step = {}});
  return asks ? FlushAndDelete(kDone) : FlushIfFull();
}

CopyResult MovedSources::AfterDeletes(std::function<CopyResult()> step) {
  if (!unflushed_) return step();
  waiting_.push_back({.file = {}, .step = std::move(step)});
  return FlushIfFull();
}

void MovedSources::AddFolder(std::uint64_t volume, std::string_view made) {
  NoteUnflushed(volume, made);
  ++openFolders_;
}

void MovedSources::NoteUnflushed(std::uint64_t volume, std::string_view path) {
  if (!std::exchange(unflushed_, true)) since_ = NowMs();
  Medium& medium = media_[volume];
  medium.written.Add(path);
  medium.path = path;
}

void MovedSources::NoteHardLink(const CopiedFile& file) {
  const FileId id{file.from.volume, file.from.inode};
  if (const auto known = hardLinked_.find(id); known != hardLinked_.end()) {
    if (Entry& first = known->second.first.copy; file.copy.inode == first.inode) first = file.copy;
    if (--known->second.linksLeft == 0) hardLinked_.erase(known);
  } else if (file.from.hardLinks > 1 && !file.from.link &&
             file.copy.size == file.from.size) {  // not appended
    hardLinked_.emplace(id, HardLinked{{{}, file.from, file.target, file.copy}, file.from.hardLinks - 1});
  }
}

const CopiedFile* MovedSources::FirstCopyOf(const Entry& source) const {
  const auto known = hardLinked_.find({source.volume, source.inode});
  return known != hardLinked_.end() && Unchanged(known->second.first.from, source) ? &known->second.first
                                                                                   : nullptr;
}

bool MovedSources::MayBeRewritten(const Entry& before, const Entry& now) const {
  if (before.link || now.changed == before.changed) return false;
  const auto own = ownChanges_.find({now.volume, now.inode});
  return own == ownChanges_.end() || before.changed < own->second.since || now.changed != own->second.until;
}

bool MovedSources::HoldsContents(std::string_view copy, std::string_view source) const {
  File from, to;
  Entry fromEntry, toEntry;
  if (from.OpenListed(source, fromEntry) != 0 || to.OpenListed(copy, toEntry) != 0) return false;
  if (toEntry.size < fromEntry.size || to.Seek(toEntry.size - fromEntry.size) != 0) return false;
  std::string wanted(kComparedAtOnce, 0), found(kComparedAtOnce, 0);
  while (operation_.progress->GoOn()) {
    std::size_t count = 0, foundCount = 0;
    if (from.Read(wanted.data(), wanted.size(), count) != 0) return false;
    if (to.Read(found.data(), found.size(), foundCount) != 0) return false;
    if (wanted.compare(0, count, found, 0, foundCount) != 0) return false;
    if (count < wanted.size()) return true;
  }
  return false;
}

CopyResult MovedSources::FlushIfFull() {
  const bool full = waiting_.size() >= kMostFiles || bytes_ >= kMostBytes ||
                    openFolders_ >= FoldersToHold(kMostOpenFolders) || NowMs() - since_ >= kLongestWaitMs;
  return full ? FlushAndDelete(kDone) : kDone;
}

CopyResult MovedSources::FlushAndDelete(CopyResult soFar) {
  if (!std::exchange(unflushed_, false)) return soFar;
  bytes_ = openFolders_ = 0;
  const bool flushed = Flush();
  CopyResult result = flushed || Stops(soFar) ? soFar : kStopped;
  for (const Waiting& each : std::exchange(waiting_, {})) {
    if (!Stops(result) && !operation_.GoOn()) result = kStopped;
    stopped_ = Stops(result);
    const CopyResult now = each.step ? each.step() : flushed ? Delete(each.file) : kSkipped;
    if (Stops(now) && !Stops(result)) result = now;
    if (each.step) continue;
    const std::string& source = each.file.source.Path();
    if (now == kDone) {
      operation_.comments.Moved(source, each.file.target);
    } else {
      operation_.comments.Copied(source, each.file.target);
      staying_.insert(source);
    }
  }
  stopped_ = false;
  return result;
}

bool MovedSources::Flush() {
  for (auto& [volume, medium] : media_) {
    const IoError error = medium.written.Flush();
    if (error == 0) continue;
    Warn(operation_.host, UnwrittenText(error, medium.path));
    hardLinked_.clear();
    return false;
  }
  return true;
}

CopyResult MovedSources::Delete(const CopiedFile& file) {
  const std::string& path = file.source.Path();
  // A target that shows remembered listings may have hidden that the copy took the place of its source.
  if (!operation_.VolumeFacts(file.from.volume, FolderOf(path)).ShowsOwnFilesOnly() &&
      operation_.mirrors.MayBeOne(path, file.target))
    return kSkipped;
  if (IsProtected(file.from, operation_.flags)) {
    if (stopped_) return kSkipped;
    const CopyResult allowed = AskDeleteProtected(operation_.host, path, file.from.attr, operation_.flags);
    if (allowed != kDone) return allowed;
  }
  for (;;) {
    const IoError error = TryDelete(file);
    if (!error) return kDone;
    if (stopped_ || error == kSourceGone) return kSkipped;
    if (Ending ending = AskUndeletable(operation_, FormatText(TextOf(error), ShortPath(path))))
      return *ending;
  }
}

IoError MovedSources::TryDelete(const CopiedFile& file) {
  const SeenPair copied{file.from, file.copy};
  SeenPair now, afterwards;
  const IoError error = DeleteIfAsSeen(file, copied, now);
  if (!now.touched || !HoldsContents(file.target, file.source.Reach())) return error;
  // Either file may have changed during the comparison, so both must still look as before it.
  return DeleteIfAsSeen(file, now, afterwards);
}

IoError MovedSources::DeleteIfAsSeen(const CopiedFile& file, const SeenPair& seen, SeenPair& now) {
  if (IsStale(operation_, file.source.Reach(), seen.source)) return kSourceChanged;
  if (IsStale(operation_, file.target, seen.copy)) return kCopyChanged;
  return operation_.lock.With(file.source.Name(), NameOf(file.target),
                              [&] { return CheckAndDelete(file, seen, now); });
}

IoError MovedSources::CheckAndDelete(const CopiedFile& file, const SeenPair& seen, SeenPair& now) {
  const std::string source = file.source.Reach();
  // Opened before the last look, because the deed must follow that at once. Not on FUSE: libfuse keeps a
  // deleted file that is open under a hidden name.
  File opened;
  if (seen.source.hardLinks > 1 && operation_.VolumeFacts(seen.source.volume, FolderOf(source)).NumbersLast())
    (void)opened.OpenListed(source, now.source);
  if (!file.source.InPlace()) return kSourceGone;
  const SecondLook ofSource = LookAgain(source, seen.source, now.source);
  if (ofSource == SecondLook::Gone) return kSourceGone;
  if (ofSource == SecondLook::Changed) return kSourceChanged;
  const SecondLook ofCopy = LookAgain(file.target, seen.copy, now.copy);
  if (ofCopy == SecondLook::Changed || ofCopy == SecondLook::Gone) return kCopyChanged;
  const bool sourceTouched = MayBeRewritten(seen.source, now.source);
  now.touched = sourceTouched || ofCopy == SecondLook::Touched;
  if (now.touched) return sourceTouched ? kSourceChanged : kCopyChanged;
  const Entry& entry = now.source;
  const bool emptyInView = entry.IsPlainFile() && !entry.link && entry.size == 0 &&
                           operation_.VolumeFacts(entry.volume, FolderOf(source)).MayShowStaleFiles();
  return emptyInView ? RemoveIfEmpty(source) : RemoveName(source, entry, opened);
}

// Deleting this hard link changes the ctime of the file's others. If the file is `opened`, that change is
// noted as our own, which spares them a comparison.
IoError MovedSources::RemoveName(const std::string& source, const Entry& now, const File& opened) {
  const IoError error = Remove(source, true);
  Entry after;
  if (error || !opened.IsOpen() || opened.Stat(after) != 0) return error;
  OwnChanges& own = ownChanges_[{now.volume, now.inode}];
  own = {own.until == now.changed ? own.since : now.changed, after.changed};
  if (after.hardLinks == 0) ownChanges_.erase({now.volume, now.inode});
  return 0;
}

bool MovedSources::Stays(std::string_view path) const {
  const std::string below = AddBackslash(path);
  const auto first = staying_.lower_bound(below);
  return staying_.contains(path) || (first != staying_.end() && first->starts_with(below));
}
