#include "tools/sync/sync_side.h"

#include "archives/detection.h"
#include "archives/pack/pack_target.h"
#include "fileops/question_buttons.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/file_comments.h"
#include "platform/files/entry.h"
#include "platform/files/file.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "tools/sync/sides.h"

namespace tools {

namespace {

std::shared_ptr<SyncSide> OpenPath(const std::string& typed, bool mayBeNew, int packer) {
  if (IsFtpConnectionPath(typed)) return MakeServerSide(typed);
  if (IsPluginFsPath(typed)) return MakePluginSide(typed);
  if (typed.empty()) return nullptr;
  const std::string path = FullPath(typed);
  std::string_view there = path;
  while (!PathExists(there) && there.size() > CutToRoot(path).size()) there = DelBackslash(FolderOf(there));
  const bool exists = there.size() == path.size() && PathExists(there);
  if (GetPathKind(there) == PathKind::File) {
    const int type = archives::GetArchiveType(there);
    const std::string inner = exists ? "" : path.substr(there.size() + 1);
    return type == archives::kNoArchive ? nullptr : MakeArchiveSide(InArchive(there, inner, type));
  }
  if (!exists && !mayBeNew) return nullptr;
  return !exists && packer ? MakeArchiveSide(InArchive(path, {}, packer)) : MakeFolderSide(path);
}

}  // namespace

bool SyncScan::Takes(std::string_view file, int depth) const {
  return (depth > 0 || selected.empty() || selected.contains(FoldCase(file))) &&
         (masks.TakesAllFiles() || masks.Matches(file)) && !IsCommentFile(file);
}

bool SyncScan::Enters(std::string_view folder, int depth) const {
  const bool chosen = depth == 0 && !selected.empty() ? selected.contains(FoldCase(folder)) : subfolders;
  return chosen && masks.Matches(folder, true);
}

void SyncScan::CountFolder() const {
  progress.Text(FormatText(text::kReadingFolders, ++folders));
}

std::string SyncSide::PathOf(std::string_view name) const {
  return base.FullPath().append(name);
}

std::unordered_set<std::string> SyncSide::ChangedAmong(std::span<const SyncFile> files, SyncRun&) {
  std::unordered_set<std::string> names;
  for (const SyncFile& file : files)
    if (!IsFolder() || HasChanged(PathOf(file.name), file)) names.insert(file.name);
  return names;
}

std::string SyncSide::LocalPath() const {
  return IsRemote() ? "" : IsFolder() ? base.path : std::string(base.ArchiveFile());
}

bool Transfer::IsUnforeseenIn(const std::string& folder) const {
  return unforeseen || (replaces && HasChanged(folder + target, *replaces));
}

bool Transfer::BringsLessFrom(const std::string& folder) const {
  Entry now;
  if (!replaces || file.link || Stat(folder + file.name, now) != 0) return false;
  SyncFile there{.size = static_cast<std::int64_t>(now.size)};
  there.SetTime(now.modified);
  return there.IsLessThan(file);
}

std::set<std::string> NamesOf(const std::vector<FileData>& entries) {
  std::set<std::string> names;
  for (const FileData& entry : entries) names.insert(entry.Name);
  return names;
}

std::optional<std::string> PieceOfFile(std::string_view path, std::int64_t from, std::size_t count) {
  File file;
  std::string piece(count, '\0');
  const bool read = file.Open(path, Access::Read) == 0 && file.ReadAt(from, piece.data(), count, count) == 0;
  return read && count == piece.size() ? std::optional(piece) : std::nullopt;
}

std::optional<bool> BeginAlike(std::int64_t size, const PieceReader& a, const PieceReader& b, bool fromStart,
                               std::int64_t last) {
  const std::int64_t count = std::min(size, last);
  for (const std::int64_t from : {size - count, std::int64_t()}) {
    const auto first = a(from, count), second = first ? b(from, count) : std::nullopt;
    if (!second) return std::nullopt;
    if (first != second) return false;
    if (!fromStart || count == size) break;
  }
  return true;
}

void NoteSent(SyncRun& run, std::string_view base, std::string_view path) {
  for (; path.size() > base.size(); path = DelPathDelim(FolderOf(path)))
    run.sent[std::string(FolderOf(path))].emplace(NameOf(path));
}

bool SpareFolder(SyncRun& run, std::string folder, const std::string& why) {
  run.sparedFolder = std::move(folder);
  return AskUser(run.operation.host, why, LoadLangString(buttons::SkipCancel::kText)) ==
         buttons::SkipCancel::kSkip;
}

Deleting CheckRenamed(SyncRun& run, std::string_view path, const FirstMissing& firstMissing) {
  if (!run.sparedFolder.empty() && path.starts_with(run.sparedFolder)) return Deleting::Spared;
  for (std::string_view at = path; at.size() > FolderOf(at).size(); at = DelPathDelim(FolderOf(at))) {
    const std::string folder(FolderOf(at));
    const auto sent = run.sent.extract(folder);
    const auto missing = sent ? firstMissing(folder, sent.mapped()) : std::nullopt;
    if (missing)
      return SpareFolder(run, folder, FormatText(text::kSentUnderOtherName, ShortPath(folder + *missing)))
                 ? Deleting::Spared
                 : Deleting::RunEnds;
  }
  return Deleting::Allowed;
}

std::shared_ptr<SyncSide> OpenSide(std::string_view typed) {
  return OpenPath(TypedPath(typed), false, 0);
}

std::shared_ptr<SyncSide> OpenTarget(std::string_view typed) {
  const int packer = archives::ParsePackerPrefix(typed);
  const std::string path = TypedPath(packer ? typed.substr(typed.find(':') + 1) : typed);
  return IsAbsolutePath(path) || IsFtpConnectionPath(path) ? OpenPath(path, true, packer) : nullptr;
}

bool CanBeCompared(const SyncSide& a, const SyncSide& b) {
  return a.IsFolder() || b.IsFolder() || (a.base.IsArchive() && b.base.IsArchive());
}

}  // namespace tools
