// What is mounted where, read from /proc/self/mountinfo alone: no call here asks a volume, since a dead
// network volume would block it. For platform/ only; folders are host paths.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/drives/volumes.h"

struct Mount {
  std::uint64_t id = 0;  // of the mount, as statx tells it
  std::string folder, source, system;
  VolumeKind kind = VolumeKind::Fixed;
  std::string label, share;  // share: \\server\share of a network mount
  bool isVirtual = false;    // process and device trees
  bool ownDrive = false;     // removable and network mounts have a letter
};

struct MountTable {
  std::vector<Mount> mounts;            // where several are mounted on one folder, the last one shows
  std::vector<std::string> discDrives;  // "/dev/sr0", with or without a disc
  std::string text;                     // what it was made from

  const Mount& Holding(std::string_view folder) const;  // by the text of the path
};

std::shared_ptr<const MountTable> ReadMountTable();
// Whether the path names this folder or something in it, by their text.
bool IsBelow(std::string_view path, std::string_view folder);
MountTable ParseMountTable(std::string text);
// Tests put the text of a mount table in place; an empty one puts the system's back.
void SetMountTableForTests(std::string_view text);
