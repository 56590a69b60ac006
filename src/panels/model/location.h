// A place that a panel can show: what panels, tabs, history, hotlist and drops pass around. Two locations are
// equal when their written form and their shell folder are exactly the same text.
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
  Shell,       // "::", "\\" (the network), "\\server" and whatever only an item-ID list names
};

struct Location {
  std::string path = {};          // as the panel has it, with or without a final delimiter
  std::size_t archiveLength = 0;  // so many leading characters of the path name the archive file; 0: none
  int archiveType = 0;            // its type code, 0 while unknown
  std::string shellFolder = {};   // its name, such as "::trash" (shell_place.h)
  int plugin = 0;                 // number that a plug-in path was stored with
  std::string url = {};  // of a connection, "ftp://user@host/pub/": still good when its slot is closed
  int firewall = 0;      // of that connection; 0: none

  bool operator==(const Location& other) const;
  PlaceKind Kind() const;
  bool IsArchive() const { return Kind() == PlaceKind::Archive; }
  bool IsOnDisk() const { return Kind() == PlaceKind::Folder || IsArchive(); }

  // With a final delimiter each; "" stays "".
  std::string FullPath() const;  // c:\dir\a.zip\inner\ .
  std::string Path() const;      // the archive file without what lies in it: c:\dir\a.zip\ .
  std::string Dir() const;       // the folder that holds the archive: c:\dir\ .

  // Entries of search results bear their whole path already, those of archives their path in the archive.
  std::string PathOf(std::string_view name) const;

  Location Parent() const;  // of kind None above a root; above the top of an archive its folder
  Location Root() const;    // of the drive, share, connection or plug-in
  Location Child(std::string_view name) const;

  std::string_view ArchiveFile() const { return std::string_view(path).substr(0, archiveLength); }
  std::string_view ArchiveFolder() const;  // the folder in the archive, without delimiters at its ends
};

PlaceKind KindOfPath(std::string_view path);  // an archive counts as the folder that its path looks like
Location InArchive(std::string_view archiveFile, std::string_view folder, int archiveType = 0);

// The written form, for menus and stored texts: "c:\a.zip/inner\", " 2 ftp://user@host/pub/",
// "7\\\plugin\dir". A shell folder's item-ID list is not in it.
std::string WriteLocation(const Location& location);
Location ReadLocation(std::string_view text);

// Of the archives these alone let their entries be renamed.
bool IsZip(const Location& place);
