// The comments of files that an operation copies, moves or deletes. Changes are collected and written once
// for each folder: the description file of the target first, then that of the source.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "fileops/guards/known_folders.h"
#include "panels/model/file_comments.h"

// Does nothing unless the user wants comments to travel.
class TravellingComments {
 public:
  // Before an entry is worked on: comments are written to the very folder that holds it, or not at all.
  void Pin(const HeldPath& entry);
  // Whether this is a description file whose comments travel. One that cannot be read or understood, or is
  // a link, is a file like any other.
  bool TravelFrom(std::string_view path);
  void Copied(std::string_view source, std::string_view target);
  void Moved(std::string_view source, std::string_view target);
  // All of a folder has moved: so do the comments of files that it no longer held.
  void MovedRest(std::string_view source, std::string_view target);
  void Deleted(std::string_view path);
  // Writes what changed in this folder; false when that failed. Comments that could not be written at their
  // target stay at their source.
  bool Save(std::string_view folder);
  void Forget(std::string_view folder);  // it is gone, and its comments with it
  void SaveAll();

 private:
  struct Folder {
    // Whoever has planted a link could have any file changed.
    explicit Folder(std::string_view path) : comments(path, false) {}
    FileComments comments;
    std::vector<std::pair<std::string, std::string>> leaving;  // names, and the folders they went to
  };
  Folder& Of(std::string_view folder);

  const bool on_ = CommentsTravel();
  std::map<std::string, Folder, std::less<>> folders_;
  std::set<std::string, std::less<>> failed_;
  KnownFolders known_;
};
