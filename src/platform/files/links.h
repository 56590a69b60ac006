// Symbolic and hard links, and the other entries that are no plain files. But for BehindLinks nothing here
// follows a link.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files/entry.h"

// The link's text in the host's bytes, and its own time and number. io::kDenied for what is no link.
[[nodiscard]] IoError ReadLinkText(std::string_view path, std::string& text, Entry& link);
// `text` is written as it stands, in the host's spelling. io::kFileExists for an existing name,
// io::kNotSupported on a volume without links. `modified` 0 leaves the time alone.
[[nodiscard]] IoError MakeLink(std::string_view text, std::string_view path, FileTime modified = 0);
// MakeLink with text and time of another link.
[[nodiscard]] IoError CopyLink(std::string_view from, std::string_view to);
// The owner and group of the link itself.
[[nodiscard]] IoError CopyLinkOwner(std::string_view from, std::string_view to);
// Whether somebody else than this user and root has made the link, so that it may lead to a folder which this
// user never chose. The same for the links that it leads to. False for what is no link.
bool IsLinkOfAnotherUser(std::string_view path);
// The path of what a link leads to, also when nothing is there yet; the full path of all else.
std::string BehindLinks(std::string_view path);

// One more name for a file; io::kFileExists when it is taken.
[[nodiscard]] IoError MakeHardLink(std::string_view file, std::string_view path);

// A pipe, socket or device, with its rights and, where allowed, its owner. io::kNotSupported where the volume
// or the user may not have one.
[[nodiscard]] IoError CopySpecial(std::string_view from, std::string_view to, bool withAccess);
