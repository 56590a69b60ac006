// The program's path language (c:\dir\name, \\server\share\dir) and the host's. Nobody outside platform/
// handles host paths, except to show them or to hand them to other programs.
//
// "/" separates like "\"; a final dot or blank of a name is dropped. x:\nul is the null device; a file called
// nul anywhere else is an ordinary file.
//
// Names map reversibly: a byte that the path language cannot hold becomes U+F000 + byte, so program paths
// never hold control characters, double quotes or wildcards, and every host file can be named.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

// The host's spelling of a program path; relative paths count from CurrentDir(). "" for what is no host path
// (a connection, a plug-in, a drive that does not exist).
std::string HostPath(std::string_view path);
// The program's spelling of an absolute host path, under the letter whose folder lies nearest.
std::string ProgramPath(std::string_view hostPath);
bool HasDrive(std::string_view path);  // c:...
// One name, not a path: host bytes to program spelling and back.
std::string NameFromHost(std::string_view bytes);
std::string NameToHost(std::string_view name);
// What a user typed: text that begins with "/" or "~" is a host path, all else is returned as it stands.
std::string TypedPath(std::string_view typed);
// Absolute; "." and ".." go as text, so links keep the user's name. No final backslash but in a drive's root.
// Paths of connections and plug-ins come back as they are.
std::string FullPath(std::string_view path);
// For the eye and for texts that leave the program: mapped characters turned back where they can be shown.
std::string DisplayName(std::string_view name);

// The current folder is the program's own text, one for each thread; a new thread starts with its creator's
// (TMiniThread passes it on).
std::string CurrentDir();
[[nodiscard]] IoError SetCurrentDir(std::string_view path);

enum class Known {
  Settings,   // the user's configuration folder
  Temporary,  // the program's own folder for temporary files (0700, outlives a log-out)
  Program,    // the program's data: command names, help, languages, plug-ins
  Desktop,
  Cache,
  Runtime,  // sockets and locks of running instances (0700)
  Home,
};
std::string KnownDir(Known which);  // exists when this returns; a program path without a final backslash
