// Starting programs and documents. Everything returns an IoError; the caller tells the user.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/programs.h"

// A document that is no program starts with the program that opens it.
[[nodiscard]] IoError RunProgram(const Command& command, Process* keep = nullptr);
// Opens a file by a verb of its type; no verb: runs it, as RunProgram. `arguments` only go to programs.
[[nodiscard]] IoError ShellExecuteFile(std::string_view file, std::string_view verb,
                                       std::string_view folder = {},
                                       const std::vector<Argument>& arguments = {}, Process* keep = nullptr);

// A command as users store it in settings: %NAME% is expanded, blanks outside double quotes separate. The
// path goes into every argument that holds %1, or becomes one more argument.
Command ParseStoredCommand(std::string_view stored, std::string_view path = {});
[[nodiscard]] IoError RunStoredCommand(std::string_view stored, std::string_view path = {},
                                       Process* keep = nullptr);

// The editor as a stored command; when the default one is not installed, the user's own or the desktop's.
// "none" when the user wants none.
std::string EditorCommand();
