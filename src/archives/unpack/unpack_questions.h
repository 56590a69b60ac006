// What unpacking asks and tells. Synchronising and the plug-in host do the same.
#pragma once

#include <string>
#include <string_view>

#include "archives/archive_entry.h"
#include "fileops/job/operation.h"
#include "foundation/files/entry_target.h"
#include "platform/files/changing.h"

namespace archives {

enum class TargetAnswer { New, Replace, Skip, Stop };

// Looks what stands under the target's name and asks what to do with it; a new name comes back in `target`.
// Changes no file: NewFile::Replace takes the place of a protected one, and of a link itself. `old` is what
// the answer is about. `exactTime` is that of the entry, or 0.
TargetAnswer CheckUnpackOverwrite(Operation& operation, const FileData& entry, FileTime exactTime,
                                  std::string& target, std::string_view archive, bool mayRename, Entry& old);

// `name` is the target of the entry; "" when it was only tested. `kept`: the damaged file stands there.
std::string UnpackErrorText(Result result, std::string_view name, std::string_view archive,
                            bool kept = false);
bool AskArchivePassword(OperationHost& host, std::string& password);  // false: cancelled

}  // namespace archives
