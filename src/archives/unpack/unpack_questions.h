// What unpacking asks and tells. Synchronising and the plug-in host do the same.
#pragma once

#include <string>
#include <string_view>

#include "archives/archive_entry.h"
#include "fileops/job/operation.h"
#include "foundation/files/entry_target.h"
#include "platform/files/changing.h"

namespace archives {

enum class TargetAnswer {
  New,      // nothing bears the name (any more), or the user chose another one
  Replace,  // the old file
  Skip,
  Stop,  // cancel the operation
};

// Asks what to do when the target's name is taken; a new name comes back in `target`, and in `old` the file
// that the answer is about. Changes nothing: for Replace, NewFile::Replace also replaces protected files, and
// a link itself. `exactTime` is that of the entry, or 0.
TargetAnswer CheckUnpackOverwrite(Operation& operation, const FileData& entry, FileTime exactTime,
                                  std::string& target, std::string_view archive, bool mayRename, Entry& old);

// `name` is the target of the entry; "" when it was only tested. `kept`: the damaged file stands there.
std::string UnpackErrorText(Result result, std::string_view name, std::string_view archive,
                            bool kept = false);
// False: cancelled. `again`: the last one was wrong.
bool AskArchivePassword(OperationHost& host, std::string& password, bool again);

}  // namespace archives
