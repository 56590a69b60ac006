// The folders in which the entries of a job lie, as they were at its start. One that is swapped for a link
// later, perhaps while a question about an earlier entry is open, gives no entries any more.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "panels/model/file_item.h"
#include "platform/open_folder.h"

class SourceFolders {
 public:
  void Note(std::string_view folder, const std::vector<FileData>& entries);
  HeldPath Hold(const std::string& path);

 private:
  std::map<std::string, std::string, std::less<>> places_;  // paths without links
  HeldPath last_;                                           // most entries lie in one folder
};
