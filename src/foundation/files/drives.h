// Drive letters as the user thinks of them: each remembers its current folder. Space, kind and file system
// are asked by path, since one letter may hold many volumes.
#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>

#include "platform/drives/volumes.h"

constexpr char DefaultRoot[] = "c:\\";

// The remembered folder of a drive, "X:\" at first; "" for what is no letter.
std::string GetDriveDir(char letter);
void RememberDriveDir(std::string_view path);  // not the program's own work folders

// Makes the path this thread's current folder and remembers it for its drive; "x:" goes to the remembered
// one. SetCurrentDir (platform/paths.h) does not remember it.
[[nodiscard]] IoError ChangeDir(std::string_view path);
// For a path that the user chose: waits for a CD drive to close and become ready (1: it did not), and `path`
// becomes the folder as it stands. Blocks; run it in a worker.
constexpr IoError kCdNotReady = 1;
[[nodiscard]] IoError ChangeDirCheckReady(std::string& path, std::stop_token stop = {});

struct DiskSpace {
  std::uint64_t free = 0, total = 0;  // bytes
};
[[nodiscard]] IoError GetDiskSpace(std::string_view path, DiskSpace& space);
std::uint64_t GetDiskFree(std::string_view path);    // the largest number when it cannot be read
std::int64_t GetClusterSize(std::string_view path);  // -1 when it cannot be read
std::int64_t ClusteredSize(std::int64_t size, std::int64_t cluster);  // rounded up to whole clusters
VolumeKind GetPathDriveType(std::string_view path);
bool IsCdRomDrive(char letter);

// What the settings say of a drive.
bool IsCdDrive(char letter);
bool IsAutoRereadAllowed(std::string_view path);
bool IsDriveAllowed(char letter);  // "\" stands for network paths
// The first drive that the user may use and that is not among the letters shown; 0: none.
char FindNewDrive(std::string_view shown);
// The root that stands in where a panel's folder is missing or must not be shown.
std::string StartRoot();
