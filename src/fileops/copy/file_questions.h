// What the copy engine asks when it cannot go on with an entry. The functions that give an Ending are called
// in a loop:
//
//   while ((error = Open(source)))
//     if (Ending ending = AskUnreadable(operation, source)) return *ending;
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "fileops/job/operation.h"

// How the answer ends the work on this entry. Empty: try again, perhaps with the new target name.
using Ending = std::optional<CopyResult>;

inline bool IsNameTaken(IoError error) {
  return error == io::kFileExists || error == io::kAlreadyExists;
}

Ending AskUnreadable(Operation& operation, std::string_view source);
// `text`, as "Access denied", with "Rename" among the answers.
Ending AskOtherName(Operation& operation, std::string& target, int text);
Ending AskUnwritable(Operation& operation, std::string& target, IoError error);
// For what can neither be deleted nor moved away.
Ending AskUndeletable(Operation& operation, std::string text);
// For a link to a folder that the target's volume cannot hold.
Ending AskFolderLink(Operation& operation, std::string_view target);
int TextOfDeleteError(IoError error);
// "The directory could not be deleted": kSkipped goes on without it.
CopyResult AskFolderStays(Operation& operation, std::string_view path);
// For a folder whose place a link of another user has taken, the same.
CopyResult AskLinkOfAnotherUser(Operation& operation, std::string_view path);
// Opens the folder of `target`, so that what is done through `held` happens in it, whatever its path leads to
// by then. Call it anew after each question. It ends the operation when the folder was swapped for another
// since the job began.
Ending HoldTarget(Operation& operation, std::string_view target, HeldPath& held);
// The same test for code that writes by the path. False: the folder of `target` is another one than when
// `folders` first saw it, as when a stick is exchanged during a question, and the user was told.
bool CheckTargetFolder(OperationHost& host, SeenFolders& folders, std::string_view target);
CopyResult TellOntoItself(Operation& operation);
CopyResult TellIntoItself(Operation& operation, std::string_view source, std::string_view target);
