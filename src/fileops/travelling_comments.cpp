#include "fileops/travelling_comments.h"

#include <utility>

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "panels/write_errors.h"
#include "platform/files/entry.h"

namespace {

std::string_view PlaceOf(std::string_view path) {
  return DelBackslash(FolderOf(path));
}

bool IsGone(std::string_view path) {
  Entry entry;
  return StatItself(path, entry) == io::kNotFound;
}

}  // namespace

TravellingComments::Folder& TravellingComments::Of(std::string_view folder) {
  const auto [found, isNew] = folders_.try_emplace(std::string(folder), folder);
  if (isNew) known_.NoteIfNew(folder);
  return found->second;
}

void TravellingComments::HeadFor(std::string_view source, std::string_view target) {
  if (!on_) return;
  if (std::exchange(heading_, PlaceOf(target)) != PlaceOf(target)) return SaveAll();
  const auto to = folders_.find(heading_);
  if (to == folders_.end() || PlaceOf(source) == heading_) return;
  const Folder& there = to->second;
  if (there.comments.Changed(NameOf(source)) || there.departures.contains(NameOf(source))) SaveAll();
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

// Whether a comment goes along.
bool TravellingComments::Carry(std::string_view source, std::string_view target) {
  const Folder& from = Of(PlaceOf(source));
  Folder& to = Of(PlaceOf(target));
  const bool carried = !from.departures.contains(NameOf(source)) &&
                       to.comments.Copy(from.comments, NameOf(source), NameOf(target));
  if (const auto left = to.departures.find(NameOf(target)); left != to.departures.end()) {
    left->second.nameTaken = true;
    if (carried) to.departures.erase(left);
  }
  return carried;
}

void TravellingComments::Depart(std::string_view source, std::string_view target) {
  Folder& from = Of(PlaceOf(source));
  if (std::string text = from.comments.Get(NameOf(source)); !text.empty())
    from.departures.try_emplace(std::string(NameOf(source)), Departure{std::move(text), std::string(target)});
}

void TravellingComments::Copied(std::string_view source, std::string_view target) {
  if (on_) Carry(source, target);
}

void TravellingComments::Moved(std::string_view source, std::string_view target) {
  if (!on_ || !Carry(source, target)) return;
  Depart(source, target);
  bool& flushes = Of(PlaceOf(target)).flushes;
  flushes = flushes || !OnSameMount(FolderOf(source), FolderOf(target));
}

void TravellingComments::MovedRest(std::string_view source, std::string_view target) {
  for (const std::string& name : Of(source).comments.Names()) {
    const std::string to = AddBackslash(target) + name;
    if (!PathExists(to) && Of(target).comments.Get(name).empty()) Moved(AddBackslash(source) + name, to);
  }
}

void TravellingComments::Deleted(std::string_view path) {
  if (on_) Depart(path, {});
}

IoError TravellingComments::Write(std::string_view folder, FileComments& comments, bool flush) {
  if (!comments.Changed()) return 0;
  const std::optional<HeldPath> file = known_.HoldUnlessSwapped(comments.File());
  const IoError error = file ? comments.SaveSparing(FolderOf(file->Reach()), flush) : io::kNoPath;
  for (const std::string& name : comments.DropUnsaved()) unwritten_.insert(AddBackslash(folder) + name);
  return error;
}

bool TravellingComments::WriteArrivals(std::string_view path, Folder& folder) {
  const IoError error = Write(path, folder.comments, folder.flushes);
  if (error && failure_.empty()) failure_ = UnwrittenText(error, folder.comments.File());
  return !error;
}

bool TravellingComments::Arrived(std::string_view target) {
  if (const auto found = folders_.find(PlaceOf(target)); found != folders_.end())
    WriteArrivals(found->first, found->second);
  return !unwritten_.contains(target);
}

bool TravellingComments::Save(std::string_view folder) {
  const auto found = folders_.find(folder);
  if (found == folders_.end()) return true;
  const auto& departures = found->second.departures;
  bool saved = WriteArrivals(folder, found->second);
  if (!departures.empty()) {
    FileComments now(folder);
    for (const auto& [name, left] : departures) {
      const bool deleted = left.target.empty();
      if (!deleted && !Arrived(left.target)) continue;
      const bool same = now.Get(name) == left.text;
      if (IsGone(AddBackslash(folder) + name) ? same || deleted : same && left.nameTaken) now.Set(name, {});
    }
    saved &= Write(folder, now, false) == 0;
  }
  folders_.erase(found);
  return saved;
}

void TravellingComments::Forget(std::string_view folder) {
  if (const auto found = folders_.find(folder); found != folders_.end()) folders_.erase(found);
}

void TravellingComments::SaveAll() {
  while (!folders_.empty()) Save(std::string(folders_.begin()->first));
}
