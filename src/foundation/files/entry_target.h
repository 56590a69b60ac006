// Where an entry goes whose name came from outside: from an archive, a server, a plug-in, an encoded file or
// a drop. Whatever the name says, the target lies below the folder that the user chose.
//
//   EntryTargets targets(&host);  // one for the whole operation
//   EntryTarget target;
//   IoError error = targets.Make(folder, CleanEntryName(stored), EntryTargets::kFile, target);
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "platform/files/entry.h"

class OperationHost;

// A name from outside (UTF-8 or host bytes) as a relative program path: without drive, root, "." and "..",
// each part through NameFromHost. "" when nothing is left. In names from Unix "\" is an ordinary character,
// and "c:" an ordinary name.
std::string CleanEntryName(std::string_view stored, bool backslashSeparates = true);
// For a volume that has refused the name (io::kBadName): what only some volumes can hold becomes "_".
std::string PlainName(std::string_view name);

struct EntryTarget {
  std::string path;
  bool inNewFolder = false;  // this operation made its folder, so a file that stands there was written by it
  bool made = false;         // the folder that was asked for did not exist before
  bool told = false;  // io::kDenied: the user knows of the link on the way, or has declined to follow it
  std::size_t stood =
      std::string::npos;  // the length of the leading part of `path` whose folders this call has found there
};

// Asks whether files may be written behind a link that stands where they need a folder: an archive may have
// brought it, or a copy of somebody else's folder.
bool WantsToFollow(OperationHost& host, const std::string& link);

// The targets of one operation. Belongs to the worker's thread.
class EntryTargets {
 public:
  enum Kind { kFile, kFolder };

  // Without a host no link on the way is followed.
  explicit EntryTargets(OperationHost* host = nullptr) : host_(host) {}

  // The target of `name` below `folder`, with all folders on its way; a kFolder is made itself, too. `name`
  // is a relative path in the program's spelling, as CleanEntryName and listings give it, but is not trusted.
  // io::kBadName: nothing is left of it. io::kDenied: the way leads through a link that may come from this
  // operation or from another user, or that the user does not want to follow. `target.path` is set in any
  // case, for messages.
  [[nodiscard]] IoError Make(std::string_view folder, std::string_view name, Kind kind, EntryTarget& target);
  // The same question where `path` shall be the `folder` of later calls.
  bool MayEnter(const std::string& path);
  // To be told of every symbolic link that the operation makes.
  void LinkMade();

  std::function<bool()> beforeQuestion;  // false: the operation has ended, and nothing is asked

 private:
  struct Folder {
    std::string path;  // with a final backslash
    bool isNew = false;
    bool behindLink = false;
  };
  struct OldLink {
    std::pair<std::uint64_t, std::uint64_t> destination;  // volume and inode
    bool wanted = false;
  };
  IoError Enter(const Folder& parent, std::string_view name, Folder& folder, bool& told);
  bool MayFollow(const std::string& path, Entry link, bool& told);
  bool IsWanted(const std::string& link);

  OperationHost* const host_;
  std::unordered_map<std::string, Folder> folders_;  // by the path that was asked for
  // The links on the way that existed before, as they led before this operation made its first link.
  std::unordered_map<std::string, OldLink> oldLinks_;
  bool linksMade_ = false, foldersBehindLinks_ = false;
};
