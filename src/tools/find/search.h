// The search of "Find files". Several threads list folders and look into files; the hits come in the order of
// the tree, whatever the number of threads.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "foundation/work/thread_pool.h"
#include "panels/model/search_options.h"
#include "tools/find/hit.h"

namespace tools {

struct SearchOrder {
  SearchOptions options;
  std::string panelPath = {};              // relative start folders count from here
  std::vector<std::string> selected = {};  // full paths, for options.onlySelected
  bool belowSelected = true;               // false: not the subfolders of selected folders
  bool withHidden = true;
  ListOrder order = {};                      // of the result; duplicates have their own
  std::shared_ptr<OperationHost> host = {};  // plug-ins may ask for a login
  int helpers = CoreCount();
};

struct SearchResult {
  std::vector<Hit> hits = {};
  bool startFound = true, stopped = false;
  bool inArchives = false;  // hits may lie in archives
};

// The progress shows the current folder. `found` is called for each hit while the search goes on, in the
// order of the tree; in a search for duplicates it is not called.
SearchResult RunSearch(const SearchOrder& order, Progress& progress,
                       const std::function<void(const Hit&)>& found = {});

std::string SearchSummary(const SearchResult& result);

}  // namespace tools
