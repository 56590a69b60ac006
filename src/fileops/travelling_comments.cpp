#include "fileops/travelling_comments.h"

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"

namespace {

std::string_view PlaceOf(std::string_view path) {
  return DelBackslash(FolderOf(path));
}

}  // namespace

TravellingComments::Folder& TravellingComments::Of(std::string_view folder) {
  const auto [found, isNew] = folders_.try_emplace(std::string(folder), folder);
  if (isNew) known_.NoteIfNew(folder);
  return found->second;
}

void TravellingComments::Pin(const HeldPath& entry) {
  if (!on_ || !entry.Folder() || !entry.Folder()->IsOpen() || folders_.contains(PlaceOf(entry.Path())))
    return;
  known_.NoteFolderOf(entry);
  Of(PlaceOf(entry.Path()));
}

bool TravellingComments::TravelFrom(std::string_view path) {
  if (!on_ || !IsCommentFile(path)) return false;
  const FileComments& comments = Of(PlaceOf(path)).comments;
  return comments.Understood() && NameOf(comments.File()) == NameOf(path);
}

void TravellingComments::Copied(std::string_view source, std::string_view target) {
  if (!on_) return;
  const Folder& from = Of(PlaceOf(source));
  if (from.comments.Empty()) return;
  Folder& to = Of(PlaceOf(target));
  to.comments.Copy(from.comments, NameOf(source), NameOf(target));
  // A name that was left is taken again: the comment under it is the newcomer's.
  if (!to.leaving.empty() && !from.comments.Get(NameOf(source)).empty() &&
      to.comments.Get(NameOf(target)) == from.comments.Get(NameOf(source)))
    std::erase_if(to.leaving, [&](const auto& each) { return each.first == NameOf(target); });
}

void TravellingComments::Moved(std::string_view source, std::string_view target) {
  if (!on_) return;
  Copied(source, target);
  Folder& from = Of(PlaceOf(source));
  if (from.comments.Empty()) return;
  // One that could not be taken along stays.
  const std::string text = from.comments.Get(NameOf(source));
  if (text.empty() || text == Of(PlaceOf(target)).comments.Get(NameOf(target)))
    from.leaving.emplace_back(NameOf(source), PlaceOf(target));
}

void TravellingComments::MovedRest(std::string_view source, std::string_view target) {
  const Folder& from = Of(source);
  std::set<std::string> gone;
  for (const auto& [name, place] : from.leaving) gone.insert(name);
  for (const std::string& name : from.comments.Names()) {
    const std::string to = AddBackslash(target) + name;
    if (!gone.contains(name) && !PathExists(to) && Of(target).comments.Get(name).empty())
      Moved(AddBackslash(source) + name, to);
  }
}

void TravellingComments::Deleted(std::string_view path) {
  if (!on_) return;
  Folder& from = Of(PlaceOf(path));
  if (!from.comments.Empty()) from.leaving.emplace_back(NameOf(path), std::string());
}

bool TravellingComments::Save(std::string_view folder) {
  const auto found = folders_.find(folder);
  if (found == folders_.end()) return !failed_.contains(folder);
  // Taken out first: a file that was renamed here is its own target.
  auto node = folders_.extract(found);
  Folder& place = node.mapped();
  if (!place.leaving.empty()) {
    // First, since a target may be this very folder under another path.
    std::erase_if(place.leaving,
                  [&](const auto& each) { return !each.second.empty() && !Save(each.second); });
    const FileComments now(folder, false);
    for (const auto& [name, target] : place.leaving) {
      // What somebody has written meanwhile did not travel.
      const std::string text = now.Get(name);
      const bool travelled = text.empty() || text == place.comments.Get(name);
      // The name of a deleted file may be another one's by now.
      if (travelled || (target.empty() && !PathExists(AddBackslash(folder) + name)))
        place.comments.Set(name, {});
    }
  }
  const std::optional<HeldPath> file = known_.HoldUnlessSwapped(place.comments.File());
  if (file && place.comments.SaveIn(FolderOf(file->Reach())) == 0) return true;
  failed_.emplace(folder);
  return false;
}

void TravellingComments::Forget(std::string_view folder) {
  if (const auto found = folders_.find(folder); found != folders_.end()) folders_.erase(found);
}

void TravellingComments::SaveAll() {
  while (!folders_.empty()) Save(std::string(folders_.begin()->first));
}
