// Until the mount table is read: C: alone.
#include "platform/drive_map.h"

std::string FolderOfDrive(char letter) { return (letter | 0x20) == 'c' ? "/" : ""; }
std::string FolderOfShare(std::string_view, std::string_view) { return {}; }
DriveRoot NearestDrive(std::string_view) { return {"c:", "/"}; }
