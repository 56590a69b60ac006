// The comments of files that an operation copies, moves or deletes. Changes are collected and written once
// for each folder: the target's description file first, then the source's.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

class TravellingComments {
 public:
  bool on = false;  // the user wants comments to travel with their files

  // The description file of its folder: it is never copied, replaced or deleted as a file while comments
  // travel.
  static bool IsCommentFile(std::string_view path);
  void Copied(std::string_view source, std::string_view target);
  void Moved(std::string_view source, std::string_view target);
  void Deleted(std::string_view path);
  void FolderGone(std::string_view folder);  // its entries need no rewriting
  void Write();                              // all that is collected

 private:
  struct Change {
    std::string source, target;  // full paths; without a target the entry is only removed
    bool removeSource = false;
  };
  std::vector<Change> changes_;
};
