// Making and removing files with the rules that belong to it: missing folders are made, deleted files go to
// the trash. Plain calls (open, rename, attributes ...) are those of platform/files/files.h.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/files/files.h"

// With `recycle` the trash's answer is final: what it refuses stays where it is.
// Write-protected files go, too.
[[nodiscard]] IoError EraseFile(std::string_view name, bool recycle);

[[nodiscard]] IoError ForceCreateDir(std::string_view path);  // and the missing folders on its way
// Told of every folder that it makes, on the thread that makes it. Set once at start.
void OnFolderCreated(std::function<void(std::string_view path)> created);

// Whether two paths lead to the same thing: of what exists the file decides, else the exact full paths.
bool SamePath(std::string_view a, std::string_view b);
