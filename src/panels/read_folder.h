// Reading a folder for a panel: from what the user typed or a panel remembered to the listing that it shows.
// Runs in a worker; everything it needs comes with the request.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "panels/model/file_collection.h"
#include "panels/model/location.h"
#include "platform/errors.h"

// What any loader hands over for a panel to show.
struct PanelListing {
  Location place;
  std::vector<FileItemPtr> items = {};  // in the order of reading
  IoError error = 0;                    // not 0: the listing broke off, and there may be more
  bool branchView = false;              // all files below the place, without their folders
};

struct FolderRequest {
  std::string path;
  std::string mask = "*.*";
  bool programs = false;  // files that the host may execute are taken besides those of the mask
  bool branchView = false;
  bool comments = false;     // entries come with their comments
  bool quiet = false;        // what cannot be read is a failure; nobody is asked, no other folder is taken
  std::string current;       // the panel's folder until now, which relative paths count from
  std::string other;         // the other panel's folder
  std::string shownArchive;  // the archive file that the panel shows
};

struct FolderAnswer {
  enum Outcome { Listed, Archive, Failed, NoDrive } outcome = Failed;
  PanelListing listing;  // Archive: only its place
};

FolderAnswer ReadPanelFolder(const FolderRequest& request, OperationHost& host, Progress& progress);

// Says why a folder cannot be entered: no right, or not there. Many desktops have no bell.
void TellNotOpened(OperationHost& host, std::string_view path, IoError error);

// What the user typed as a full path: relative to `current`, "d:" as the folder that is remembered for the
// drive. Parts that consist of dots go up, one level less than they have dots.
std::string ExpandPanelPath(std::string_view typed, std::string_view current, std::string_view other = {});
// "c:\a\b\" becomes "c:\a"; a root stays.
std::string RemoveLastPathPart(std::string_view path);
