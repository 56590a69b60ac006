#include "fileops/guards/folder_views.h"

#include <optional>

#include "fileops/operation.h"
#include "foundation/files/look_up.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/drives/volumes.h"
#include "platform/files/moving.h"

namespace {

// Whether device and inode say all about two existing folders: they see through a bind mount, but the way up
// to the parents leaves it sideways.
bool NumbersTell(std::string_view a, std::string_view b, bool ofParents) {
  Volume first, second;
  if (VolumeOf(a, first) != 0 || VolumeOf(b, second) != 0) return false;
  if (!first.ShowsOwnFilesOnly() || !second.ShowsOwnFilesOnly()) return false;
  return !ofParents || first.id != second.id || OnSameMount(a, b);
}

// Nothing: `marked` takes no mark, somebody has deleted it before it was seen, or `other` does not answer.
std::optional<bool> MarkShows(std::string_view marked, std::string_view other) {
  const FolderMark mark(marked);
  if (mark.IsMissingIn(other)) return mark.ShowsIn(marked) ? std::optional(false) : std::nullopt;
  return mark.ShowsIn(other) ? std::optional(true) : std::nullopt;
}

bool MayBeView(std::string_view folder) {
  Volume volume;
  return VolumeOf(folder, volume) != 0 || !volume.ShowsOwnFilesOnly();
}

// A view that remembers its listings does not show what was made behind it, but what is made through it gets
// there.
std::optional<bool> IsViewOf(std::string_view view, std::string_view folder) {
  FolderMark mark(view, FolderMark::Kind::Folder);
  if (mark.ShowsIn(folder)) return true;
  return MayBeView(folder) ? mark.GoesAlsoFrom(folder) : false;
}

// Nothing: no mark can tell just now.
std::optional<bool> IsOneFolder(std::string_view source, std::string_view target, bool sourceGoes) {
  if (NumbersTell(source, target, false)) return false;
  if (sourceGoes) {
    const std::optional<bool> view = MayBeView(source) ? IsViewOf(source, target) : IsViewOf(target, source);
    if (view != false) return view;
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

// Whether `folder` is one of the folders on the way to `path`.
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

bool ViewIsStale(Operation& operation, std::string_view file, const Entry& seen) {
  const Volume& volume = operation.VolumeFacts(seen.volume, FolderOf(file));
  if (!seen.IsPlainFile() || !volume.MayRemember()) return false;
  File opened;
  Entry entry;
  char last;
  std::size_t count = 0;
  IoError error = opened.OpenListed(file, entry);
  if (!error && seen.size > 0) error = opened.ReadAt(seen.size - 1, &last, 1, count);
  // Missing rights, or a volume that reads only from the start, tell nothing.
  return error ? error == io::kFault || error == io::kNotFound : seen.size > 0 && count == 0;
}

FolderViews::Verdict FolderViews::Compare(std::string_view source, std::string_view target) {
  if (!SameNoCase(NameOf(source), NameOf(target))) return Two;
  const std::string from(FolderOf(source)), to(FolderOf(target));
  auto known = same_.find({from, to});
  if (known == same_.end()) {
    const std::optional<bool> one = IsOneFolder(from, to, kind_ == OperationKind::Move);
    if (!one) return CanCreateIn(to) && LookAlike(source, target) ? Unsure : Two;
    known = same_.emplace(std::pair(from, to), *one).first;
  }
  return known->second && SameEntry(to + std::string(NameOf(source)), target) ? One : Two;
}

Nesting NestingByView(std::string_view source, std::string_view target, std::stop_token stop) {
  const bool exists = IsDirectory(target);
  const std::string_view nearest = exists ? target : FolderOf(target);
  if (NumbersTell(source, nearest, true)) return Nesting::Apart;
  const FolderMark mark(nearest);
  if (mark.ShowsIn(source)) return exists ? Nesting::Same : Nesting::Inside;
  if (!mark.Name().empty() && ShowsBelow(mark, nearest, source, std::move(stop))) return Nesting::Inside;
  // A mark that could not be made, or was deleted meanwhile, tells nothing.
  return !mark.ShowsIn(nearest) && LiesAbove(source, target) ? Nesting::Inside : Nesting::Apart;
}
