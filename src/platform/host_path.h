// For platform/ only: program paths as the calls of the host need them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/errors.h"
#include "platform/paths.h"

// The host path for a call on `path`, or why there is none: io::kNoPath for a drive that does not exist and
// for what is no host path, io::kBadName for characters that no name can hold here.
[[nodiscard]] IoError ToHost(std::string_view path, std::string& host);
// x:\nul, the only device that opens. Changing or deleting it does nothing.
bool IsNullDevice(const std::string& host);
bool IsDriveRoot(std::string_view path);
// NameFromHost for what lies in a drive's root: a file that bears the name of the null device gets its last
// letter mapped and so remains a file.
std::string NameInRoot(std::string_view bytes);
// A host path that the user typed: names in the program's spelling, which the program itself has put into the
// line, become the host's bytes.
std::string WithHostNames(std::string_view typed);
std::string ParentOf(const std::string& host);  // "/" for a name in the root
bool MakeHostFolders(const std::string& host);  // with all on the way, 0700; true when it exists
std::string ReadLink(const std::string& host);  // the text of a link; "" and errno when it cannot be read
std::string RealPath(const std::string& host);  // without links; a file that does not exist keeps its name
// Whether /proc/self/fd exists, through which a path leads to an open file or folder whatever happens to its
// name.
bool CanNameHandles();
inline std::string HostOfHandle(int fd) {
  return "/proc/self/fd/" + std::to_string(fd);
}
inline std::string PathOfHandle(int fd) {
  return "c:\\proc\\self\\fd\\" + std::to_string(fd);
}
std::uint64_t StableHash(std::string_view text);  // the same in every instance of the program
std::string KnownHostDir(Known which);
// The folder that the variable names, else the one below the user's home ("/.config").
std::string XdgFolder(const char* variable, const char* below);
// The same for the folders that users may give other names, in "user-dirs.dirs".
std::string UserFolder(const char* variable, const char* below);
