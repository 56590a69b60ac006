// The comments of files that an operation copies, moves or deletes. Changes are collected and written folder
// by folder, while others may work on the same names. One rule keeps every comment somewhere:
//
//   At the target a comment replaces only the one that was seen there. It leaves its source only when it was
//   safely written at the target, it is still the one that travelled, and its file is seen to be gone.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "fileops/guards/seen_folders.h"
#include "panels/model/file_comments.h"

// Does nothing unless the user wants comments to travel.
class TravellingComments {
 public:
  // Call it before an entry is brought to `target`. Saves earlier changes first, when both may be one folder
  // under two paths: each path has its own copy of the comments.
  void HeadFor(std::string_view source, std::string_view target);
  // Call it before an entry is worked on: its comments are then written only to the very folder that holds it
  // now.
  void Pin(const HeldPath& entry);
  // Whether this is a description file (descript.ion, files.bbs) whose comments travel with their files, so
  // it is not copied itself. One that cannot be read or understood, or is a link, is a file like any other.
  bool TravelFrom(std::string_view path);
  void Copied(std::string_view source, std::string_view target);
  void Moved(std::string_view source, std::string_view target);
  // Call it when all of a folder has moved. It takes along the comments about files that were already gone.
  void MovedRest(std::string_view source, std::string_view target);
  void Deleted(std::string_view path);
  bool Save(std::string_view folder);    // what changed in it; false when that failed
  void Forget(std::string_view folder);  // the folder was deleted, and its comments with it
  void SaveAll();
  // For the user: the first description file that could not take its new comments, or "".
  std::string TakeFailure() { return std::exchange(failure_, {}); }

 private:
  struct Departure {
    std::string text;
    std::string target;      // "" of a deleted file
    bool nameTaken = false;  // by a file without a comment that this operation has brought
  };
  struct Folder {
    explicit Folder(std::string_view path) : comments(path) {}
    FileComments comments;                                     // as first seen, with those that have come
    std::map<std::string, Departure, std::less<>> departures;  // by name
    // Takes comments of files that are moved from another volume: flushed before they are deleted there.
    bool flushes = false;
  };
  Folder& Of(std::string_view folder);
  bool Carry(std::string_view source, std::string_view target);
  void Depart(std::string_view source, std::string_view target);
  IoError Write(std::string_view folder, FileComments& comments, bool flush);
  bool WriteArrivals(std::string_view path, Folder& folder);
  bool Arrived(std::string_view target);

  const bool on_ = CommentsTravel();
  std::map<std::string, Folder, std::less<>> folders_;
  std::string heading_, failure_;
  std::set<std::string, std::less<>> unwritten_;  // files whose comment could not be written
  SeenFolders known_;
};
