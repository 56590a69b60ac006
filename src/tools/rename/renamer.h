// Single renames in one place, and all that must follow them: the rows of the list, paths below a renamed
// folder, comments. Runs and their undoing are made of these.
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
  // `names` are those in the place; only where a rename could replace are they needed.
  Renamer(const Location& place, std::vector<RenameRow>& rows, const std::vector<std::string>& names,
          OperationHost& host);
  ~Renamer();  // saves the comments

  [[nodiscard]] bool Begin(Progress& progress);
  // Never replaces: io::kAlreadyExists.
  [[nodiscard]] IoError Rename(FileData entry, const std::string& newName);

  std::optional<std::size_t> RowAt(const std::string& path) const;
  std::vector<PathChange> changes;  // all that it has done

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
