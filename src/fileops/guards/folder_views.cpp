#include "fileops/guards/folder_views.h"

#include <optional>

#include "foundation/files/look_up.h"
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

// Nothing: neither takes a mark just now.
std::optional<bool> IsOneFolder(std::string_view source, std::string_view target) {
  if (NumbersTell(source, target, false)) return false;
  if (const FolderMark mark(target); !mark.Name().empty()) return mark.ShowsIn(source);
  if (const FolderMark mark(source); !mark.Name().empty()) return mark.ShowsIn(target);
  return std::nullopt;
}

bool LookAlike(std::string_view a, std::string_view b) {
  Entry first, second;
  return StatItself(a, first) == 0 && StatItself(b, second) == 0 && first.size == second.size &&
         first.modified == second.modified;
}

}  // namespace

bool FolderViews::SameEntry(std::string_view source, std::string_view target) {
  if (!SameNoCase(NameOf(source), NameOf(target))) return false;
  const std::string from(FolderOf(source)), to(FolderOf(target));
  auto known = same_.find({from, to});
  if (known == same_.end()) {
    const std::optional<bool> one = IsOneFolder(from, to);
    // On a full volume the target could still be deleted.
    if (!one) return CanCreateIn(to) && LookAlike(source, target);
    known = same_.emplace(std::pair(from, to), *one).first;
  }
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
