// "Only files of this type": one object made from the text that the user typed, asked for every file that is
// counted and every file that is copied. Folders always pass.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "foundation/text/mask_list.h"
#include "panels/model/match_file.h"

class EntryFilter {
 public:
  EntryFilter() = default;  // takes everything
  // Masks, ">name" for a saved search, "<" and a regular expression. A search that does not exist takes no
  // file.
  explicit EntryFilter(std::string_view text);
  bool TakesAll() const { return takesAll_; }
  bool Takes(const Entry& entry, std::string_view path) const;  // path: for searches that look into files
  bool Takes(const FileData& entry, std::string_view path) const;

 private:
  bool takesAll_ = true, takesNone_ = false;
  MaskList masks_;
  std::shared_ptr<const TMatchFile> matcher_;
};
