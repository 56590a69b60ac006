// The trash of the desktop, as the XDG specification has it: one in the user's home and one on each other
// volume.
#pragma once

#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "platform/errors.h"
#include "platform/files/entry.h"

// Moves a file or a whole folder into the trash of its own volume, or leaves it where it is:
// io::kNotSupported when no trash takes it (the user can have none there, or the disk is full), io::kDenied
// when it cannot be moved.
[[nodiscard]] IoError Trash(std::string_view path);
// Whether the entry is a trash, lies in one or holds one. Trash refuses it: nothing could be restored any
// more.
bool TouchesTrash(std::string_view path);
bool IsTrash(std::string_view folder);  // the user's, or that at the root of a volume

struct TrashEntry {
  std::string path;      // where it lies now
  std::string name;      // that it had
  FileTime deleted = 0;  // 0: not known
  Entry entry = {};
};
// The user's own trash and those of all mounted volumes but network ones.
std::vector<TrashEntry> ListTrash(const std::stop_token& stop = {});
// Where the entry that lies at `path` was deleted. "" when that is not known, or leads out of its volume.
std::string OriginOfTrashed(std::string_view path);
void ForgetTrashed(std::string_view path);  // removes what the trash has noted, if the entry itself has gone
