// Starting programs and documents. Everything returns an IoError; the caller tells the user.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/operation_host.h"
#include "platform/process/programs.h"

// A document that is no program starts with the program that opens it.
[[nodiscard]] IoError RunProgram(const Command& command, Process* keep = nullptr);
// Opens a file by a verb of its type; no verb: runs it, as RunProgram. `arguments` only go to programs.
[[nodiscard]] IoError ShellExecuteFile(std::string_view file, std::string_view verb,
                                       std::string_view folder = {},
                                       const std::vector<Argument>& arguments = {}, Process* keep = nullptr);

// Whether opening the file starts it all the same, though it is no program of this system: the desktop runs
// its entries, Wine the programs of Windows, Java its archives. Of a link also what it leads to counts.
bool IsRunByOthers(std::string_view path);

// A command as users store it in settings: %NAME% is expanded, blanks outside double quotes separate. The
// path goes into every argument that holds %1, or becomes one more argument.
Command ParseStoredCommand(std::string_view stored, std::string_view path = {});
[[nodiscard]] IoError RunStoredCommand(std::string_view stored, std::string_view path = {},
                                       Process* keep = nullptr);

// What [Extensions] of the user's WIN.INI has for such files; "" for none.
std::string StoredCommandFor(std::string_view extension);

// The editor as a stored command; when the default one is not installed, $VISUAL, $EDITOR or the desktop's.
// "none" when the user wants none, or nothing of that is there.
std::string EditorCommand();
std::string EditorOrTell(OperationHost& host);  // "" in place of "none", and the user has been told

// "%P" in a text where "%%" stands for one "%".
bool HasUnescapedPlaceholder(std::string_view text, std::string_view placeholder);

std::string GetExtDefaultVerb(std::string_view extension);  // "open", unless the type names another

// Tells the user what starting `program` returned, and what is missing for it; nothing for error 0. Its name
// is left out where the user has just typed or chosen it.
void ShowExecError(OperationHost& host, IoError error, const std::string& program = {});
void ShowPackerExecError(OperationHost& host, IoError error, const std::string& program);
