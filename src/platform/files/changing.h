// Renames, replaces and deletes files, and changes their attributes, times and rights. The calls that take a
// path follow links, but for the first three: those are about the entry itself.
//
// Between a look and a deed a folder on the path can be swapped for a link. Whoever deletes or changes what
// he saw earlier passes HeldPath::Reach() (platform/files/open_folder.h).
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/files/entry.h"

// Never replaces (io::kAlreadyExists), never copies (io::kOtherVolume).
[[nodiscard]] IoError Rename(std::string_view from, std::string_view to);
// Takes the place of `to` in one step; a folder is never replaced (io::kDenied).
[[nodiscard]] IoError Replace(std::string_view from, std::string_view to, bool evenReadOnly = false);
// Files and links; folders are deleted by RemoveDir (platform/files/folders.h).
[[nodiscard]] IoError Remove(std::string_view path, bool evenReadOnly = false);

// These work on folders, too.
[[nodiscard]] IoError SetAttributes(std::string_view path, std::uint8_t attr);
[[nodiscard]] IoError SetTime(std::string_view path, FileTime modified);
[[nodiscard]] IoError SetMode(std::string_view path, std::uint32_t mode);

// Mode, owner, group and access list. Without the right to set the owner the rest is copied, but not the
// set-user and set-group bits.
[[nodiscard]] IoError CopyAccess(std::string_view from, std::string_view to);
[[nodiscard]] IoError CopyOwner(std::string_view from, std::string_view to);  // and group, as far as allowed
// The extended attributes "user.*", but for the one in which the program stores its own.
[[nodiscard]] IoError CopyUserAttributes(std::string_view from, std::string_view to);

bool CanCreateIn(std::string_view folder);  // this user may make files there
