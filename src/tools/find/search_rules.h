// The rules of the search dialog that need no window.
#pragma once

#include <string>

#include "panels/model/search_options.h"

namespace tools {

// The user has changed one option of `before`. Switches off those that exclude it, and on those that it
// needs.
SearchOptions Reconciled(const SearchOptions& before, SearchOptions now);
std::string DescribeSearch(const SearchOptions& options);  // "*.txt" in "c:\a", text "word"

}  // namespace tools
