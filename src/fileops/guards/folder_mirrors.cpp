#include "fileops/guards/folder_mirrors.h"

#include <optional>

#include "fileops/job/operation.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/drives/volumes.h"
#include "platform/files/changing.h"
#include "platform/files/file.h"
#include "platform/files/folder_mark.h"

namespace {

// Whether device and inode suffice to compare two existing folders. They do for a bind mount, but not for
// what lies above it: its parents are other folders than those of the real one.
bool NumbersTell(std::string_view a, std::string_view b, bool ofParents) {
  Volume first, second;
  if (VolumeOf(a, first) != 0 || VolumeOf(b, second) != 0) return false;
  if (!first.ShowsOwnFilesOnly() || !second.ShowsOwnFilesOnly()) return false;
  return !ofParents || first.id != second.id || OnSameMount(a, b);
}

// Whether a mark in the folder `marked` shows in `other`. An empty result is unknown: `marked` takes no mark,
// somebody has deleted it before it was seen, or `other` does not answer.
std::optional<bool> MarkShows(std::string_view marked, std::string_view other) {
  const FolderMark mark(marked);
  if (mark.IsMissingIn(other)) return mark.ShowsIn(marked) ? std::optional(false) : std::nullopt;
  return mark.ShowsIn(other) ? std::optional(true) : std::nullopt;
}

bool MayBeMirror(std::string_view folder) {
  Volume volume;
  return VolumeOf(folder, volume) != 0 || !volume.ShowsOwnFilesOnly();
}

// A caching mirror may miss a folder that was made in the real one, but a folder made through the mirror is
// in both. An empty result is unknown.
std::optional<bool> IsMirrorOf(std::string_view mirror, std::string_view folder) {
  FolderMark mark(mirror, FolderMark::Kind::Folder);
  if (mark.ShowsIn(folder)) return true;
  return MayBeMirror(folder) ? mark.GoesAlsoFrom(folder) : false;
}

// An empty result is unknown: no mark can be made just now.
std::optional<bool> IsOneFolder(std::string_view source, std::string_view target, bool sourceGoes) {
  if (NumbersTell(source, target, false)) return false;
  if (sourceGoes) {
    const std::optional<bool> mirrors =
        MayBeMirror(source) ? IsMirrorOf(source, target) : IsMirrorOf(target, source);
    if (mirrors != false) return mirrors;
  }
  const std::optional<bool> shows = MarkShows(target, source);
  return shows ? shows : MarkShows(source, target);
}

// Whether the mark, which lies in the folder `marked`, shows anywhere below `tree`.
bool ShowsBelow(const FolderMark& mark, std::string_view marked, std::string_view tree,
                std::stop_token stop) {
  for (TreeWalk walk(tree, {.stop = std::move(stop), .namesOnly = true});
       const TreeStep* step = walk.Next();) {
    if (step->entry.name == mark.Name()) return true;
    if (step->kind != TreeStep::Failed) continue;
    // A folder that cannot be listed may still be passed, by the last names of the marked one's path.
    for (std::size_t at = 0; (at = marked.find('\\', at + 1)) != marked.npos;)
      if (mark.ShowsIn(step->path + std::string(DelBackslash(marked.substr(at))))) return true;
    if (mark.ShowsIn(step->path)) return true;
  }
  return false;
}

// Whether `folder` is one of the parents of `path`.
bool LiesAbove(std::string_view folder, std::string_view path) {
  const FolderMark mark(folder);
  for (std::size_t end; (end = path.rfind('\\')) != path.npos;)
    if (mark.ShowsIn(path = path.substr(0, end))) return true;
  return false;
}

bool LookAlike(std::string_view a, std::string_view b) {
  Entry first, second;
  return StatItself(a, first) == 0 && StatItself(b, second) == 0 && first.size == second.size &&
         first.modified == second.modified;
}

}  // namespace

bool IsStale(Operation& operation, std::string_view file, const Entry& seen) {
  const Volume& volume = operation.VolumeFacts(seen.volume, FolderOf(file));
  if (!seen.IsPlainFile() || !volume.MayShowStaleFiles()) return false;
  File opened;
  Entry entry;
  char last;
  std::size_t count = 0;
  IoError error = opened.OpenListed(file, entry);
  if (!error && seen.size > 0) error = opened.ReadAt(seen.size - 1, &last, 1, count);
  // Missing rights, or a volume that reads only from the start, tell nothing.
  return error ? error == io::kFault || error == io::kNotFound : seen.size > 0 && count == 0;
}

FolderMirrors::Verdict FolderMirrors::Compare(std::string_view source, std::string_view target) {
  if (!SameNoCase(NameOf(source), NameOf(target))) return Different;
  const std::string from(FolderOf(source)), to(FolderOf(target));
  auto known = same_.find({from, to});
  if (known == same_.end()) {
    const std::optional<bool> one = IsOneFolder(from, to, kind_ == OperationKind::Move);
    if (!one) return CanCreateIn(to) && LookAlike(source, target) ? Unknown : Different;
    known = same_.emplace(std::pair(from, to), *one).first;
  }
  return known->second && SameEntry(to + std::string(NameOf(source)), target) ? Same : Different;
}

Nesting NestingByMirror(std::string_view source, std::string_view target, std::stop_token stop) {
  const bool exists = IsDirectory(target);
  const std::string_view nearest = exists ? target : FolderOf(target);
  if (NumbersTell(source, nearest, true)) return Nesting::Apart;
  const FolderMark mark(nearest);
  if (mark.ShowsIn(source)) return exists ? Nesting::Same : Nesting::Inside;
  if (!mark.Name().empty() && ShowsBelow(mark, nearest, source, std::move(stop))) return Nesting::Inside;
  // A mark that could not be made, or was deleted meanwhile, tells nothing.
  return !mark.ShowsIn(nearest) && LiesAbove(source, target) ? Nesting::Inside : Nesting::Apart;
}
