// The hits of a search, and the lists that are made of them.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "panels/model/file_collection.h"

namespace tools {

// Name is the full path, in an archive "c:\a.zip/dir\name". Seq numbers the hits in the order of the walk.
struct Hit : FileData {
  std::size_t archiveLength = 0;  // so much of the name is the archive's path; 0: it lies on a disk
  std::int64_t locator = 0;
  std::uint64_t volume = 0, inode = 0;
  bool ownContents =
      true;  // false: a link, a pipe, a device, or what was reached through a link to an archive

  bool InArchive() const { return archiveLength > 0; }
  std::string_view ArchiveFile() const { return std::string_view(Name).substr(0, archiveLength); }
  std::string_view NameInArchive() const { return std::string_view(Name).substr(archiveLength + 1); }
};

// As the user knows it: of a hit in an archive inside another one the path there, not that of the copy.
std::string ShownPath(const Hit& hit);
std::vector<Hit> SortedHits(std::vector<Hit> hits, ListOrder order);
tfilecollection ListOfHits(const std::vector<Hit>& hits);  // for a panel, in just this order
std::string PathsOfHits(const std::vector<Hit>& hits);     // for other programs, one in each line

}  // namespace tools
