// Which host folders stand behind drive letters and shares. For platform/ only: everything here is a host path,
// absolute and without a final slash (but "/" itself).
//
// C: is "/". Further letters are mounts and folders that the user maps in "drives.ini" beside the settings. That
// file is read by its host path, so the path functions can ask here while a settings file is being opened.
#pragma once

#include <string>
#include <string_view>

#include "platform/paths.h"

std::string FolderOfDrive(char letter);  // any case; "" when no such drive exists
// The folder where \\server\share is mounted or mapped, ignoring case; "" when there is none.
std::string FolderOfShare(std::string_view server, std::string_view share);

struct DriveRoot {
  std::string root;    // "d:"
  std::string folder;  // "/media/stick"
};
// The letter whose folder lies nearest above the path. There is always one: C: holds everything.
DriveRoot NearestDrive(std::string_view hostPath);

// The host spelling of KnownDir(which). It stands beside KnownDir and never asks the drive map.
std::string KnownHostDir(Known which);
