// What the copy engine asks when a file gets in its way. An answer that ends the work on this entry is a
// CopyResult; nothing means: try again, perhaps with the new target name.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "fileops/operation.h"
#include "platform/files/files.h"

using Ending = std::optional<CopyResult>;

inline bool IsNameTaken(IoError error) {
  return error == io::kFileExists || error == io::kAlreadyExists;
}

Ending AskUnreadable(Operation& operation, std::string_view source);
// "Access denied" or "cannot write", with a way out by another name.
Ending AskOtherName(Operation& operation, std::string& target, int text);
Ending AskUnwritable(Operation& operation, std::string& target, IoError error);
// For what can neither be deleted nor moved away.
Ending AskUndeletable(Operation& operation, std::string text);
// For a link that the target's volume cannot hold.
Ending AskFolderLink(Operation& operation, std::string_view target);
int TextOfDeleteError(IoError error);
// "The directory could not be deleted": kSkipped goes on without it.
CopyResult AskFolderStays(Operation& operation, std::string_view path);
// All that is done to a target goes through `held`, and a question needs a new one. Ends the operation when
// the folder of `target` is no longer the one that it has been writing to.
Ending HoldTarget(Operation& operation, std::string_view target, HeldPath& held);
// The same for those who write by the path. False, and told: its folder is another one than when `folders`
// first saw it. A volume may be removed while a question is open.
bool CheckTargetFolder(OperationHost& host, KnownFolders& folders, std::string_view target);
CopyResult TellOntoItself(Operation& operation);
CopyResult TellIntoItself(Operation& operation, std::string_view source, std::string_view target);
