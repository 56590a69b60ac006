// Copies what has no contents of its own: symbolic links, pipes, sockets and devices.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "fileops/copy/copy_engine.h"
#include "fileops/copy/target_place.h"

// A link to a file becomes a copy of that file where the target's volume holds no links.
EntryResult CopySpecialFile(Operation& operation, const HeldPath& source, const Entry& entry,
                            std::string target);

// Gives the target name to what `make` makes: a symbolic or hard link, a pipe or device. In place of an old
// file it is made under a free name beside it first. io::kAlreadyExists: the target has changed, so ask about
// it again.
IoError PutLink(Operation& operation, const HeldPath& target, const TargetPlace& place,
                const std::function<IoError(std::string_view path)>& make);
