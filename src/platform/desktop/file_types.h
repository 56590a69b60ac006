// What the desktop knows of types and applications: the MIME database, the applications' desktop entries and
// the lists of preferred applications. For platform/ only; FileTypes() shows it to the program. QMimeDatabase
// and GIO read the same files, but neither keeps a file's name out of a script that the entry runs
// (TakeDocumentOutOfScript), and the engine uses no Qt.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/process/programs.h"
#include "platform/registry.h"

// By the name alone; "" when no pattern fits.
std::string MimeTypeOfName(std::string_view name);
// Of scripts, installers and compiled programs ("run.sh", "setup.run"): no document ends so.
bool HasProgramEnding(std::string_view name);
// Only a name with the type of a script or the like, with an ending that only programs have (".run"), or
// without any extension. All others look like documents: "photo.jfif", whose type is not known, or "photo.jpg
// (1)". A version number is no extension.
bool MayNameProgram(std::string_view name);
// By the name, else by a look at the contents: text or not.
std::string MimeTypeOfFile(const std::string& host);

// The preferred application for a type (or for "x-scheme-handler/https") as a command for one document.
std::optional<Command> ApplicationFor(std::string_view type, const Argument& document);
// All applications that take documents, by name. Those that open folders alone are there only for a folder.
std::vector<OpensWith> ApplicationsFor(std::string_view type, const Argument& document);
// Names and desktop entries of those that menus show.
std::vector<std::pair<std::string, std::string>> ApplicationsOfCategory(const std::string& category);
// A desktop entry as a program of its own, without a document.
std::optional<Command> CommandOfEntry(const std::string& host);
bool IsInApplications(const std::string& host);

KeyStore& DesktopFileTypes();  // ".txt" = text/plain, "text/plain\shell\open\command" ...
KeyStore& UserFileTypes();     // only what the user set or changed
