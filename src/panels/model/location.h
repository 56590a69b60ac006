// A place that a panel can show. Panels, tabs, history, hotlist and drops pass it around.
//
//   const Location folder{.path = "c:\\home"}, inner = InArchive("c:\\a.zip", "docs");
//
// Two locations are equal when WriteLocation gives the same text and they name the same shell folder.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

enum class PlaceKind {
  None,        // nothing to show
  Folder,      // c:\dir, \\server\share\dir
  Archive,     // c:\dir\a.zip\inner
  Connection,  // 0:/pub
  Plugin,      // \\\plugin\dir
  Shell,       // a folder that lies on no disk: "::trash", "\\" (the network), "\\server"; see shell_place.h
};

struct Location {
  std::string path = {};          // with or without a final delimiter
  std::size_t archiveLength = 0;  // how much of the path names the archive file; 0: it is no archive
  int archiveType = 0;            // its type code, 0 while unknown
  std::string shellFolder = {};   // its name, such as "::trash" (shell_place.h)
  int plugin = 0;                 // number that a plug-in path was stored with
  std::string url = {};  // of a connection, "ftp://user@host/pub/": still good when its slot is closed
  int firewall = 0;      // of that connection; 0: none

  bool operator==(const Location& other) const;
  PlaceKind Kind() const;
  bool IsArchive() const { return Kind() == PlaceKind::Archive; }
  bool IsOnDisk() const { return Kind() == PlaceKind::Folder || IsArchive(); }

  // Each with a final delimiter; "" stays "".
  std::string FullPath() const;  // c:\dir\a.zip\inner\ .
  std::string Path() const;      // the archive file without what lies in it: c:\dir\a.zip\ .
  std::string Dir() const;       // the folder that holds the archive: c:\dir\ .

  // The full path of an entry by its name in the list, which in archives holds its folders and for search
  // results is the full path itself.
  std::string PathOf(std::string_view name) const;

  Location Parent() const;  // of kind None above a root; above the top of an archive its folder
  Location Root() const;    // of the drive, share, connection or plug-in
  Location Child(std::string_view name) const;

  std::string_view ArchiveFile() const { return std::string_view(path).substr(0, archiveLength); }
  std::string_view ArchiveFolder() const;  // the folder in the archive, without delimiters at its ends
};

// By the text alone: a path into an archive gives PlaceKind::Folder.
PlaceKind KindOfPath(std::string_view path);
Location InArchive(std::string_view archiveFile, std::string_view folder, int archiveType = 0);

// The form for menus and settings files: "c:\a.zip/inner\", " 2 ftp://user@host/pub/" (2: its firewall),
// "7\\\plugin\dir".
std::string WriteLocation(const Location& location);
Location ReadLocation(std::string_view text);

// Whether the place lies in a ZIP archive. Only in these can entries be renamed.
bool IsZip(const Location& place);
