// Tells whether two paths lead to one folder, where device and inode numbers do not: mounts like bindfs, a
// shared folder of this computer or mergerfs give a folder a second path with other numbers.
//
//   const FolderMark mark(folder);
//   if (mark.ShowsIn(other)) ...  // the same folder
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/files/open_folder.h"

// An empty hidden entry with a name that no other has. Every path under which it shows is a path to its
// folder.
class FolderMark {
 public:
  // A caching mount may upload a new file late, but makes a new folder at once.
  enum class Kind { File, Folder };
  explicit FolderMark(std::string_view folder, Kind kind = Kind::File);
  FolderMark(const FolderMark&) = delete;
  ~FolderMark();
  const std::string& Name() const { return name_; }  // "": it could not be made, for example without rights
  bool ShowsIn(std::string_view folder) const { return LookIn(folder) == 0; }
  bool IsMissingIn(std::string_view folder) const { return LookIn(folder) == io::kNotFound; }
  // For a Kind::Folder, where both paths may show listings from a cache, so that the mark itself may not
  // show. Makes the same name under `folder`, removes it under the first path and looks whether it has gone
  // from `folder`, too: then both are one. That ends the mark. std::nullopt when it is not clear.
  std::optional<bool> GoesAlsoFrom(std::string_view folder);

 private:
  IoError LookIn(std::string_view folder) const;

  const Kind kind_;
  std::string name_;
  HeldPath path_;
};
