#include "fileops/guards/known_folders.h"

#include "foundation/text/path_text.h"
#include "panels/model/file_item.h"
#include "platform/files/moving.h"

KnownFolders::Place KnownFolders::PlaceOf(const OpenFolder* folder) {
  Entry entry;
  if (!folder || folder->Look(entry) != 0) return {};
  return {entry.volume, entry.inode, folder->RealPath()};
}

bool KnownFolders::IsAt(const Place& place, const OpenFolder* folder) {
  Entry now;
  if (!folder || folder->Look(now) != 0) return place.realPath.empty();
  if (now.volume != place.volume) return false;
  if (now.inode == place.inode) return true;
  Volume volume;
  return folder->RealPath() == place.realPath && VolumeOf(place.realPath, volume) == 0 &&
         !NumbersLast(volume);
}

void KnownFolders::Note(std::string_view folder, bool throughLink) {
  OpenFolder open;
  places_[AddBackslash(folder)] = open.Open(folder, throughLink) == 0 ? PlaceOf(&open) : Place();
}

bool KnownFolders::Swapped(std::string_view folder) const {
  const auto known = places_.find(AddBackslash(folder));
  OpenFolder open;
  return known != places_.end() && open.Open(folder, true) == 0 && !IsAt(known->second, &open);
}

void KnownFolders::NoteAround(std::string_view folder, const std::vector<FileData>& entries) {
  for (const FileData& entry : entries) {
    const std::string path = AddBackslash(folder) + entry.Name;
    if (!entry.IsParent() && !places_.contains(FolderOf(path)))
      places_.emplace(FolderOf(path), PlaceOf(HeldPath(path).Folder().get()));
  }
}

HeldPath KnownFolders::Hold(const std::string& path) {
  if (last_.Folder() && FolderOf(last_.Path()) == FolderOf(path)) return {path, last_.Folder()};
  const HeldPath entry(path);
  if (!IsAt(places_[std::string(FolderOf(path))], entry.Folder().get()))
    return {path, std::make_shared<OpenFolder>()};
  return last_ = entry;
}
