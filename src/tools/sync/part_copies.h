// Notes in the settings which copies on a disk are worth nothing, since another program was still writing the
// original. It gives that its old date at the end, and then the copy looks newer.
#pragma once

#include <string_view>

#include "platform/files/entry.h"

namespace tools {

void NotePartCopy(std::string_view path);  // what lies there now
bool AnyPartCopy();                        // cheap, before many files are looked at
bool IsPartCopy(std::string_view path, const Entry& now);

}  // namespace tools
