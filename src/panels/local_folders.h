// The PlaceProvider of folders on drives and shares. It also loads panels in tree view.
#pragma once

#include "panels/place_provider.h"

class LocalFolders : public PlaceProvider {
 public:
  PlaceKind Kind() const override { return PlaceKind::Folder; }
  bool Load(Side side, const Location& place, const LoadOptions& options) override;
  LocalContents Contents(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host) override;
  std::optional<FolderSum> SumOfFolder(const Location& place, std::string_view folder, std::int64_t cluster,
                                       const std::stop_token& stop) override;
  IoError AllNames(const Location& place, std::vector<std::string>& names, Progress& progress,
                   OperationHost& host) override;
  std::unique_ptr<Renames> BeginRenames(const Location& place, Progress& progress,
                                        OperationHost& host) override;
};
