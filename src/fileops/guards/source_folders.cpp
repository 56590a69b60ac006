#include "fileops/guards/source_folders.h"

#include "foundation/text/path_text.h"

namespace {

std::string PlaceOf(const HeldPath& entry) {
  return entry.Folder() ? entry.Folder()->RealPath() : std::string();
}

}  // namespace

void SourceFolders::Note(std::string_view folder, const std::vector<FileData>& entries) {
  for (const FileData& entry : entries) {
    const std::string path = AddBackslash(folder) + entry.Name;
    if (!entry.IsParent() && !places_.contains(FolderOf(path)))
      places_.emplace(FolderOf(path), PlaceOf(path));
  }
}

HeldPath SourceFolders::Hold(const std::string& path) {
  if (last_.Folder() && FolderOf(last_.Path()) == FolderOf(path)) return {path, last_.Folder()};
  const HeldPath entry(path);
  if (PlaceOf(entry) != places_[std::string(FolderOf(path))]) return {path, std::make_shared<OpenFolder>()};
  return last_ = entry;
}
