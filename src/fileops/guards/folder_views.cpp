#include "fileops/guards/folder_views.h"

#include "foundation/files/find_rec.h"
#include "foundation/files/tree_walk.h"
#include "foundation/text/path_text.h"
#include "platform/files/moving.h"

namespace {

// Whether device and inode say all about two existing folders: they see through a bind mount, but the way up
// to the parents leaves it sideways.
bool NumbersTell(std::string_view a, std::string_view b, bool ofParents) {
  Volume first, second;
  if (VolumeOf(a, first) != 0 || VolumeOf(b, second) != 0) return false;
  if (!ShowsOwnFilesOnly(first) || !ShowsOwnFilesOnly(second)) return false;
  return !ofParents || first.id != second.id || OnSameMount(a, b);
}

bool IsOneFolder(std::string_view source, std::string_view target) {
  if (NumbersTell(source, target, false)) return false;
  const FolderMark mark(target);
  return mark.Name().empty() ? FolderMark(source).ShowsIn(target) : mark.ShowsIn(source);
}

}  // namespace

bool FolderViews::SameEntry(std::string_view source, std::string_view target) {
  if (!SameNoCase(NameOf(source), NameOf(target))) return false;
  const std::string from(FolderOf(source)), to(FolderOf(target));
  const auto [known, isNew] = same_.try_emplace({from, to});
  if (isNew) known->second = IsOneFolder(from, to);
  return known->second && ::SameEntry(to + std::string(NameOf(source)), target);
}

Nesting NestingByView(std::string_view source, std::string_view target, std::stop_token stop) {
  const bool exists = IsDirectory(target);
  const std::string_view nearest = exists ? target : FolderOf(target);
  if (NumbersTell(source, nearest, true)) return Nesting::Apart;
  const FolderMark mark(nearest);
  if (mark.Name().empty()) return Nesting::Apart;
  if (mark.ShowsIn(source)) return exists ? Nesting::Same : Nesting::Inside;
  for (TreeWalk walk(source, {.stop = std::move(stop), .namesOnly = true});
       const TreeStep* step = walk.Next();)
    if (step->entry.name == mark.Name()) return Nesting::Inside;
  return Nesting::Apart;
}
