// The items that a panel shows for one folder of an archive.
#pragma once

#include "archives/table_of_contents.h"
#include "panels/read_folder.h"

namespace archives {

struct ListingRequest {
  Location place;
  std::string mask = "*.*";
  bool programs = false;    // also lists files that the mask leaves out, when they may be executed
  bool branchView = false;  // all files of the archive
  bool showHidden = false;
};

// Runs in a worker: a saved search may look into the files.
PanelListing ListFolder(const TableOfContents& contents, const TableOfContents::Folder& folder,
                        const ListingRequest& request, Progress& progress);

}  // namespace archives
