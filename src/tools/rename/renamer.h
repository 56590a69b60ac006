// Renames single entries in one place and keeps the rest in step: the rows of the list, paths below a renamed
// folder, comments. Both the run and its undoing use it.
//
//   Renamer renamer(place, rows, names, host);
//   if (renamer.Begin(progress)) error = renamer.Rename(entry, "new.txt");
#pragma once

#include <map>
#include <unordered_map>
#include <unordered_set>

#include "panels/model/file_comments.h"
#include "panels/place_provider.h"
#include "panels/result_list.h"

namespace tools {

struct RenameRow {
  FileData entry;  // its Name is the full path that it has now
  bool failed = false;
};

class Renamer {
 public:
  // `names`: all names in the place. A local folder needs none: renaming there never replaces a file.
  Renamer(const Location& place, std::vector<RenameRow>& rows, const std::vector<std::string>& names,
          OperationHost& host);
  ~Renamer();  // saves the comments

  [[nodiscard]] bool Begin(Progress& progress);
  // Never replaces: io::kAlreadyExists.
  [[nodiscard]] IoError Rename(FileData entry, const std::string& newName);

  std::optional<std::size_t> RowAt(const std::string& path) const;
  std::vector<PathChange> changes;  // the renames so far

 private:
  void Follow(const std::string& from, const std::string& to, bool folder);
  void SaveCommentsBelow(const std::string& folder);

  const Location place_;
  const bool local_;
  std::vector<RenameRow>& rows_;
  OperationHost& host_;
  // By folded path; sorted, so what lies below a folder stands together.
  std::multimap<std::string, std::size_t> byPath_;
  std::unordered_set<std::string> taken_;
  std::map<std::string, FileComments> comments_;  // by folder
  std::unique_ptr<Renames> renames_;
};

}  // namespace tools
