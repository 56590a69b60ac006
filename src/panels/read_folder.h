// Reads a folder for a panel: resolves the path, asks what to do about a missing one, applies the panel's
// mask. It runs in a worker and never touches the panel, so the request holds all that it needs.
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
#include "platform/files/entry.h"

// What every loader gives to InstallListing.
struct PanelListing {
  Location place;
  std::vector<FileItemPtr> items = {};  // in the order of reading
  IoError error = 0;                    // not 0: the listing broke off, and there may be more
  bool branchView = false;              // all files below the place, without their folders
  Entry folder = {};                    // the folder itself when it was read; without inode for all else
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
  enum Outcome {
    Listed,
    Archive,  // the path leads into an archive: only listing.place is set, and its provider loads it
    Failed,   // nothing can be listed, and the panel stays as it is
    NoDrive,  // the drive is gone and the user chose no other: the panel gets an empty list
  } outcome = Failed;
  PanelListing listing;
};

FolderAnswer ReadPanelFolder(const FolderRequest& request, OperationHost& host, Progress& progress);

// Tells the user why a folder cannot be entered: no right, or not there. A beep would not do: many desktops
// have no bell.
void TellNotOpened(OperationHost& host, std::string_view path, IoError error);

// Makes a full path of what the user typed. It counts from `current`; "d:" is the last folder used on that
// drive, or `other` when the other panel is there. ".." goes up one level, "..." two.
std::string ExpandPanelPath(std::string_view typed, std::string_view current, std::string_view other = {});
// "c:\a\b\" becomes "c:\a"; a root stays.
std::string RemoveLastPathPart(std::string_view path);
