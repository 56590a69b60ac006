// One change of one archive, whoever makes it: a built-in writer, a plug-in or an outside program.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "archives/archive_entry.h"
#include "platform/files/changing.h"

class SeenFolders;

namespace archives {

class HeldArchive;

// Packers that are no type of archive. All others have the number of their type.
constexpr int kBuiltInZip = 6, kOutsideZip = 7, kTgz = 12;

enum class PackAction {
  Add,
  Move,  // adds, then deletes what was added
  Delete,
  Rename,      // this and the next two: ZIP only
  MakeFolder,  //
  Rewrite,     // changes no entry; an archive named .exe becomes self-extracting
};

struct PackRequest {
  PackAction action = PackAction::Add;
  int packer = kZip;
  std::string archive;            // a full path
  std::string innerFolder = {};   // where added entries go: "dir\sub"
  std::string options = {};       // typed behind the archive's name
  std::string password = {};      // never shown, logged or stored
  std::string sourceFolder = {};  // what added names count from, unless they are full paths
  // Of files to add only the name counts. Entries to delete or rename are as a panel lists them.
  std::vector<FileData> entries = {};
  std::string newName = {};  // Rename and MakeFolder: the whole path in the archive
  bool recurse = true, withPaths = true;
  // The one file to add is a new version of this entry, which keeps its name and mode. Nothing is asked.
  std::optional<FileData> replaces = {};
  // For each file to add its whole path in the archive, where it replaces a folder that holds no file.
  std::vector<std::string> exactNames = {};
  std::shared_ptr<const SeenFolders> seen = {};  // the folders of the files, from before the user was asked
  const HeldArchive* held = nullptr;  // the caller has the archive's lock; null: PackFiles takes it

  bool Adds() const { return action == PackAction::Add || action == PackAction::Move; }
};

// Only Done lets a caller delete anything. The user knows of the other two.
enum class PackOutcome { Done, Failed, Cancelled };

}  // namespace archives
