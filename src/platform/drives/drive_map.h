// Which host folders stand behind drive letters and shares. For platform/ only: everything here is a host
// path, absolute and without a final slash (but "/" itself).
// C: is "/". Removable and network mounts have a letter, which "drives.ini" beside the settings remembers;
// there the user maps further folders: [Drives]  e=/home/me/projects or e=\\server\share      [Shares]
// \\server\share=/srv/share The map is kept for a tenth of a second, since every path function asks it.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

std::string FolderOfDrive(char letter);  // any case; "" when no such drive exists or nothing is mounted there
// The folder where \\server\share is mounted or mapped, ignoring case; "" when there is none.
std::string FolderOfShare(std::string_view server, std::string_view share);
std::vector<std::pair<std::string, std::string>> MappedShares();  // all of them, with their folders

struct DriveRoot {
  std::string root;    // "d:"
  std::string folder;  // "/media/stick"
};
// The letter whose folder lies nearest above the path. There is always one: C: holds everything.
DriveRoot NearestDrive(std::string_view hostPath);

void RefreshDriveMap();  // the next question looks at once
