// Who lists the places that are no folders: archives, connections, plug-ins, shell folders and trees. Their
// subsystems enter themselves at start; until then such a place answers "failed".
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <stop_token>
#include <string_view>

#include "foundation/work/operation_host.h"
#include "panels/load.h"
#include "panels/model/location.h"
#include "panels/model/match_file.h"

// Runs in the window's thread, does its slow work through RunForPanel and ends with InstallListing. False:
// the place cannot be listed.
using PanelLoader = std::function<bool(int side, const Location& place, const LoadOptions& options)>;

struct PanelLoaders {
  std::map<PlaceKind, PanelLoader> places;
  PanelLoader tree;  // panels in tree view; the place is a root

  // All these run in a worker.
  std::function<int(std::string_view file)> archiveType;                    // 0: no archive
  std::function<bool(OperationHost& host, std::string_view path)> connect;  // a share that cannot be read yet
  // An entry as a local file, and the size of all that lies in a folder.
  std::map<PlaceKind, std::function<LocalContents(const Location& place, const FileData& entry)>> contents;
  std::map<PlaceKind,
           std::function<std::int64_t(const Location& place, std::string_view folder, std::stop_token)>>
      folderSize;
};
PanelLoaders& Loaders();
LocalContents ContentsOf(const Location& place, const FileData& entry);
