// What is there at a path, or under a pattern.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/files/file.h"

// The names that fit "folder\*.txt", without "." and "..", as far as the folder can be read. A pattern
// without wildcards costs a single look.
std::vector<std::string> FindNames(std::string_view pattern);

enum class PathKind { Missing, File, Folder };
PathKind GetPathKind(std::string_view path);
inline bool IsDirectory(std::string_view path) {
  return GetPathKind(path) == PathKind::Folder;
}
inline bool PathExists(std::string_view path) {
  return GetPathKind(path) != PathKind::Missing;
}
