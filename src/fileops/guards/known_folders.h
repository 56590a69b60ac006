// Folders that an operation reaches by their paths, as they were when it first saw them. One that is swapped
// for another later, perhaps while a question is open, is not the one that the user meant. The first ones are
// held open: else a stick that comes in place of another could get its numbers.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/clock.h"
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

  // That change of an entry is younger than the first look. False for a time that is still to come: it is
  // from another clock.
  bool CameLater(FileTime change) const { return since_ < change && change <= FileTimeNow(); }

  void Add(const KnownFolders& other);
  KnownFolders Around(const std::vector<std::string>& paths) const;  // what is known of their folders

  // The folders in which the entries of a job lie, unless they are known.
  void NoteAround(std::string_view folder, const std::vector<FileData>& entries);
  // One of those entries. In a folder that was swapped it is not found.
  HeldPath Hold(const std::string& path);

 private:
  struct Place {
    std::uint64_t volume = 0, inode = 0;
    std::string realPath;
    std::shared_ptr<const OpenFolder> held = {};  // may be null
  };
  Place HeldPlaceOf(const std::shared_ptr<const OpenFolder>& folder);
  static Place PlaceOf(const OpenFolder* folder);
  static bool IsAt(const Place& place, const OpenFolder* folder);

  FileTime since_ = FileTimeNow();
  std::map<std::string, Place, std::less<>> places_;  // by path, with a final delimiter
  int held_ = 0;
  HeldPath last_;  // most entries lie in one folder
};
