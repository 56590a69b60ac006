// Who lists the places that are no folders: archives, connections, plug-ins, shell folders and trees. Their
// subsystems enter themselves at start; until then such a place answers "failed".
#pragma once

#include <functional>
#include <map>
#include <string_view>

#include "foundation/operation_host.h"
#include "panels/load.h"
#include "panels/model/location.h"

// Runs in the window's thread, does its slow work through RunForPanel and ends with InstallListing. False:
// the place cannot be listed.
using PanelLoader = std::function<bool(int side, const Location& place, const LoadOptions& options)>;

struct PanelLoaders {
  std::map<PlaceKind, PanelLoader> places;
  PanelLoader tree;  // panels in tree view; the place is a root
  // Both run in a worker.
  std::function<int(std::string_view file)> archiveType;                    // 0: no archive
  std::function<bool(OperationHost& host, std::string_view path)> connect;  // a share that cannot be read yet
};
PanelLoaders& Loaders();
