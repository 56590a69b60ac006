// The search of "Find files". One worker walks the folders and tests the names; helpers look at the files and
// into them. The result is the same with any number of helpers.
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
  std::shared_ptr<OperationHost> host = {};  // for what plug-ins ask
  int helpers = CoreCount();
};

struct SearchResult {
  std::vector<Hit> hits = {};
  bool startFound = true, stopped = false;
  bool inArchives = false;  // hits may lie in archives
};

// The text of the progress tells where it is. `found` hears of each hit early, in the order of the walk, but
// not in a search for duplicates.
SearchResult RunSearch(const SearchOrder& order, Progress& progress,
                       const std::function<void(const Hit&)>& found = {});

std::string SearchSummary(const SearchResult& result);

}  // namespace tools
