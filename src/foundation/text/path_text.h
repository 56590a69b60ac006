// Rules on paths and other short texts: the kinds of paths, their ends and roots, quotes, escapes, %NAME%.
// Nothing here looks at a disk.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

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
std::string_view StrAfterLast(std::string_view text, char c);    // all of the text when there is none
bool HasExt(std::string_view path, std::string_view extension);  // "txt" or ".txt", ignoring case

// An empty path stays empty: no delimiter makes a root of it.
std::string AddBackslash(std::string_view path);
std::string AddSlash(std::string_view path);
std::string AddPathDelim(std::string_view path);       // the delimiter that the path itself uses
std::string_view DelBackslash(std::string_view path);  // a root x:\ becomes x:
std::string_view DelPathDelim(std::string_view path);

// For messages: as people read it, the middle left out when it is longer than 60 characters.
std::string ShortPath(std::string_view path);

std::string AddQuotes(std::string_view text);  // always
std::string RemoveQuotes(std::string_view text);
std::string RemoveAmpersand(std::string_view caption);
std::string_view TrimRightSpaces(std::string_view text);  // never the first character
std::string ReplaceChar(std::string_view text, char from, std::string_view to);
std::string ReplaceBadNameChars(std::string_view name);
std::vector<std::string_view> Split(std::string_view text, char separator);  // empty pieces too; "" is one

std::string UnescapeText(std::string_view text);          // \\, \n (CR LF) and \t
std::string DecodePercentEscapes(std::string_view text);  // %41 and %%; %00 stays as written
bool IsBinaryBuf(std::string_view bytes);                 // a byte below 7 occurs

// %NAME% in settings and commands. The first name that is not set ends it; values may hold further names.
std::string ExpandPercentVars(std::string_view text);
std::string GetProgramDir();  // with a final backslash
void SetProgramPathVar();     // ZARVANE_PATH, for us and our children

// Texts from language files and menus made for earlier versions call the program by its former names.
std::string ReplaceOldProductName(std::string_view text);
