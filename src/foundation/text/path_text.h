// Rules on paths as texts; nothing here looks at a disk. "x:\\dir\\" in place of a folder is the usual form:
// a final backslash, so that a name can be added.
#pragma once

#include <string>
#include <string_view>

// The kinds of paths, told by their beginning.
bool IsAbsolutePath(std::string_view path);       // c:..., and all that begins with two backslashes
bool IsFtpConnectionPath(std::string_view path);  // 0: to 9:
bool IsUncPath(std::string_view path);            // exactly two backslashes
bool IsPluginFsPath(std::string_view path);       // exactly three backslashes
bool IsUncServer(std::string_view path);          // \\server, no share
bool IsRootPath(std::string_view path);  // x:\ or \\server\share, the latter also with a final backslash
// The beginning of the path that names its root: c:\, \\server\share\, \\\plugin\. All of \\server.
std::string_view CutToRoot(std::string_view path);

bool IsDotDir(std::string_view name);                            // "." and ".."
std::string_view NameOf(std::string_view path);                  // behind the last "\" or "/"
std::string_view FolderOf(std::string_view path);                // up to that delimiter, which stays
bool HasExt(std::string_view path, std::string_view extension);  // "txt" or ".txt", ignoring case
// For a volume of the old kind: the characters that no name can hold there become "_", a double quote "'".
std::string ReplaceBadNameChars(std::string_view name);

// An empty path stays empty: a delimiter would make a root of it.
std::string AddBackslash(std::string_view path);
std::string AddSlash(std::string_view path);
std::string AddPathDelim(std::string_view path);       // the delimiter that the path itself uses
std::string_view DelBackslash(std::string_view path);  // a root x:\ becomes x:
std::string_view DelPathDelim(std::string_view path);

// For messages: the path as people read it, with its middle left out when it is longer than 60 characters.
std::string ShortPath(std::string_view path);
