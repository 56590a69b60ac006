// Folders that an operation reaches by their paths, as they were when it first saw them. One that is swapped
// for another later, perhaps while a question is open, is not the one that the user meant.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/open_folder.h"

struct FileData;

class KnownFolders {
 public:
  // In place of what was known of that path. A folder that was just made is no link.
  void Note(const HeldPath& folder, bool throughLink = true);
  void NoteIfNew(std::string_view folder);   // and if it exists
  void NoteFolderOf(const HeldPath& entry);  // the very one that is held
  // The path leads into another folder by now. False of one that is gone, or was never noted.
  bool Swapped(std::string_view folder) const;
  // The same question for the folder of `path`, whose answer lasts: the folder is held open, and what is done
  // through the result happens in it. Nothing is found in a known folder that is gone.
  std::optional<HeldPath> HoldUnlessSwapped(std::string_view path) const;

  void Add(const KnownFolders& other) { places_.insert(other.places_.begin(), other.places_.end()); }
  KnownFolders Around(const std::vector<std::string>& paths) const;  // what is known of their folders

  // The folders in which the entries of a job lie, unless they are known.
  void NoteAround(std::string_view folder, const std::vector<FileData>& entries);
  // One of those entries. In a folder that was swapped it is not found.
  HeldPath Hold(const std::string& path);

 private:
  struct Place {
    std::uint64_t volume = 0, inode = 0;
    std::string realPath;
  };
  static Place PlaceOf(const OpenFolder* folder);
  static bool IsAt(const Place& place, const OpenFolder* folder);

  std::map<std::string, Place, std::less<>> places_;  // by path, with a final delimiter
  HeldPath last_;                                     // most entries lie in one folder
};
