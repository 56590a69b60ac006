// Makes folders with all that are missing on the way, and deletes files for good or into the trash. The plain
// calls are those of platform/files/changing.h and folders.h.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/errors.h"

// Deletes write-protected files, too. With `recycle` into the trash: what that refuses stays where it is.
[[nodiscard]] IoError EraseFile(std::string_view name, bool recycle);

[[nodiscard]] IoError ForceCreateDir(std::string_view path);  // and the missing folders on its way
// Told of every folder that it makes, on the thread that makes it. Set once at start.
void OnFolderCreated(std::function<void(std::string_view path)> created);

// Whether two paths lead to the same thing: of what exists the file decides, else the exact full paths.
bool SamePath(std::string_view a, std::string_view b);
