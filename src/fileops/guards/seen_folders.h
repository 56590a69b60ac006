// Folders that an operation reaches by their paths, as they were when it first saw them. One that is swapped
// for another later, perhaps while a question is open, is not the one that the user meant. The first 64 are
// held open, so their volumes cannot be unmounted: a stick that comes in place of another may get the same
// device and inode numbers.
//
//   SeenFolders seen;
//   seen.NoteIfNew(FolderOf(path));  // before the user is asked
//   if (const auto file = seen.HoldUnlessSwapped(path)) error = Remove(file->Reach());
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

class SeenFolders {
 public:
  // Replaces what was noted of that path. `throughLink`: it may be a link to a folder, unlike one that was
  // just made.
  void Note(const HeldPath& folder, bool throughLink = true);
  void NoteIfNew(std::string_view folder);   // does nothing where it does not exist
  void NoteFolderOf(const HeldPath& entry);  // the folder that `entry` holds open
  // Whether the path leads into another folder by now. False when it leads nowhere, or was never noted.
  bool Swapped(std::string_view folder) const;
  // Opens the folder of `path`, so that what is done through the result happens in it, whatever the path
  // leads to by then. Empty: it was swapped. Of a noted folder that is gone it gives one that is not open:
  // nothing is found in it.
  std::optional<HeldPath> HoldUnlessSwapped(std::string_view path) const;

  // Whether a change time lies after the first look. False for one in the future: another clock has set it.
  bool CameLater(FileTime change) const { return since_ < change && change <= FileTimeNow(); }

  void Add(const SeenFolders& other);
  // What was noted of the folders that hold these entries.
  SeenFolders Around(const std::vector<std::string>& paths) const;

  // Notes the folders in which the entries of a job lie, unless they were noted before.
  void NoteAround(std::string_view folder, const std::vector<FileData>& entries);
  // A panel may show a folder that was swapped for another since. Then the entries are not found there.
  void NoteAsRead(const std::string& folder, const Entry& read);
  // For one of those entries: as HoldUnlessSwapped, but in a swapped folder the entry is not found, either.
  HeldPath HoldEntryOfJob(const std::string& path);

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
