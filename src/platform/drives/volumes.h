// Volumes are asked by path, never by letter: /home may be another volume below the same C:.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"

enum class VolumeKind { None = 0, Removable = 2, Fixed = 3, Network = 4, Cd = 5, Ram = 6 };

struct Volume {
  std::uint64_t id = 0, total = 0, free = 0, cluster = 0;  // bytes; free is what this user may fill
  VolumeKind kind = VolumeKind::None;
  std::string system, label;  // system: "ext4", "vfat", ...
  std::string root;           // program path of the folder it is mounted on
  bool keepsTimesAndRights = false;
  bool isVirtual = false;  // process and device trees: no scan of a drive enters them

  // False for FUSE, network and overlay mounts: a folder there may have a second path with other inode
  // numbers.
  bool ShowsOwnFilesOnly() const;
  // A file keeps its inode number for good. FAT and many others give it a new one when the kernel has dropped
  // it from its cache.
  bool NumbersLast() const { return keepsTimesAndRights && ShowsOwnFilesOnly(); }
  // FUSE and network mounts may show cached contents, sizes and dates for minutes after a change that was
  // made elsewhere.
  bool MayShowStaleFiles() const;
};
// Of the mount that holds the path; for a missing path, of its nearest existing parent. May block on a dead
// network volume.
[[nodiscard]] IoError VolumeOf(std::string_view path, Volume& volume);

// Flushes all that was written to the volume of this path, also by other programs.
[[nodiscard]] IoError FlushVolume(std::string_view path);

struct Drive {
  char letter = 'c';  // lower case
  VolumeKind kind = VolumeKind::None;
  std::string label, share;  // share: \\server\share
  bool mounted = false;
};
// In the order of the letters, from the mount table and the drive map alone: touches no volume.
std::vector<Drive> Drives();
[[nodiscard]] IoError CloseTray(char letter);
// Called on a thread of the platform whenever the mount table changes.
void OnVolumesChanged(std::function<void()> changed);

// Tests put their own volumes in place: every question about a path below `root` gets this answer.
void SetVolumeForTests(std::string_view root, const Volume& volume);
void ForgetVolumesForTests();
