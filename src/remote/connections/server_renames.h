// Multi-rename in a folder on a server.
#pragma once

#include <memory>

#include "panels/place_provider.h"

namespace remote {

// Null: the folder cannot be read.
std::unique_ptr<Renames> BeginServerRenames(const Location& place, Progress& progress, OperationHost& host);

}  // namespace remote
