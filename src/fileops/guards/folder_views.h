// One folder can have two paths with nothing in common: a bind mount, bindfs, a share of this very machine.
// Where device and inode cannot tell, a hidden mark is put into the one and looked for in the other.
#pragma once

#include <map>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>

class FolderViews {
 public:
  // Whether two existing entries are one under two such paths. A pair of folders is tried once.
  bool SameEntry(std::string_view source, std::string_view target);

 private:
  std::map<std::pair<std::string, std::string>, bool> same_;
};

enum class Nesting { Apart, Same, Inside };
// How the folder `target`, which need not exist, lies to the tree `source` through such a view.
Nesting NestingByView(std::string_view source, std::string_view target, std::stop_token stop);
