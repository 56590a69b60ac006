#include "fileops/guards/seen_folders.h"

#include <algorithm>

#include "foundation/text/path_text.h"
#include "panels/model/file_item.h"
#include "platform/drives/volumes.h"
#include "platform/files/entry.h"
#include "platform/files/open_limit.h"

namespace {
constexpr int kMostHeld = 64;

// By the whole path: where links are followed, it is no safer to open the folder above first.
IoError OpenByPath(std::string_view path, OpenFolder& folder) {
  return folder.Open({std::string(path), nullptr}, true);
}
}  // namespace

SeenFolders::Place SeenFolders::PlaceOf(const OpenFolder* folder) {
  Entry entry;
  if (!folder || folder->Stat(entry) != 0) return {};
  return {entry.volume, entry.inode, folder->RealPath()};
}

// While it is open, the volume cannot be unmounted.
SeenFolders::Place SeenFolders::HeldPlaceOf(const std::shared_ptr<const OpenFolder>& folder) {
  Place place = PlaceOf(folder.get());
  if (place.realPath.empty() || held_ >= FoldersToHold(kMostHeld)) return place;
  place.held = folder;
  ++held_;
  return place;
}

bool SeenFolders::IsAt(const Place& place, const OpenFolder* folder) {
  Entry now;
  if (!folder || folder->Stat(now) != 0) return place.realPath.empty();
  if (now.volume != place.volume) return false;
  if (now.inode == place.inode) return true;
  // FAT gives a folder another inode when it is mounted or read again. There the path decides, unless the
  // folder that is held open is seen to lie elsewhere now.
  const std::string itself = place.held ? place.held->RealPath() : std::string();
  Volume volume;
  return folder->RealPath() == place.realPath && (itself.empty() || itself == place.realPath) &&
         VolumeOf(place.realPath, volume) == 0 && !volume.NumbersLast();
}

void SeenFolders::Note(const HeldPath& folder, bool throughLink) {
  OpenFolder open;
  places_[AddBackslash(folder.Path())] = open.Open(folder, throughLink) == 0 ? PlaceOf(&open) : Place();
}

void SeenFolders::NoteIfNew(std::string_view folder) {
  const std::string path = AddBackslash(folder);
  if (places_.contains(path)) return;
  const auto open = std::make_shared<OpenFolder>();
  if (OpenByPath(path, *open) == 0) places_[path] = HeldPlaceOf(open);
}

void SeenFolders::NoteFolderOf(const HeldPath& entry) {
  places_[std::string(FolderOf(entry.Path()))] = HeldPlaceOf(entry.Folder());
}

std::optional<HeldPath> SeenFolders::HoldUnlessSwapped(std::string_view path) const {
  HeldPath held(path);
  const auto known = places_.find(FolderOf(path));
  if (known == places_.end()) return held;
  if (!held.Folder()) return HeldPath(held.Path(), std::make_shared<OpenFolder>());
  if (IsAt(known->second, held.Folder().get())) return held;
  // A folder that does not answer lies on a dead volume. Nothing is found there either.
  if (Entry now; held.Folder()->Stat(now) != 0) return HeldPath(held.Path(), std::make_shared<OpenFolder>());
  return std::nullopt;
}

bool SeenFolders::Swapped(std::string_view folder) const {
  const auto known = places_.find(AddBackslash(folder));
  OpenFolder open;
  return known != places_.end() && OpenByPath(folder, open) == 0 && !IsAt(known->second, &open);
}

void SeenFolders::Add(const SeenFolders& other) {
  since_ = std::min(since_, other.since_);
  places_.insert(other.places_.begin(), other.places_.end());
  held_ += other.held_;
}

SeenFolders SeenFolders::Around(const std::vector<std::string>& paths) const {
  SeenFolders part;
  part.since_ = since_;
  for (const std::string& path : paths)
    if (const auto known = places_.find(FolderOf(path)); known != places_.end()) part.places_.insert(*known);
  return part;
}

void SeenFolders::NoteAround(std::string_view folder, const std::vector<FileData>& entries) {
  for (const FileData& entry : entries) {
    const std::string path = AddBackslash(folder) + entry.Name;
    if (!entry.IsParent() && !places_.contains(FolderOf(path))) NoteFolderOf(path);
  }
}

void SeenFolders::NoteAsRead(const std::string& folder, const Entry& read) {
  const auto place = places_.find(folder);
  if (place == places_.end() || (place->second.volume == read.volume && place->second.inode == read.inode))
    return;
  place->second = {read.volume, read.inode, place->second.realPath};
}

HeldPath SeenFolders::HoldEntryOfJob(const std::string& path) {
  if (last_.Folder() && FolderOf(last_.Path()) == FolderOf(path)) return {path, last_.Folder()};
  const HeldPath entry(path);
  if (!IsAt(places_[std::string(FolderOf(path))], entry.Folder().get()))
    return {path, std::make_shared<OpenFolder>()};
  return last_ = entry;
}
