// Lists the folders that lie on no disk (panels/model/shell_place.h), and connects shares when they are
// needed.
#pragma once

#include "panels/place_provider.h"
#include "platform/desktop/network.h"

namespace shell {

class ShellFolders : public PlaceProvider {
 public:
  PlaceKind Kind() const override { return PlaceKind::Shell; }
  bool Load(Side side, const Location& place, const LoadOptions& options) override;
  bool OpenEntry(Side side, const FileData& entry, const EntryOpening& how) override;
  std::optional<PlaceOrigin> OriginOf(const Location& place) override;
  bool Connect(OperationHost& host, std::string_view path) override;
  LocalContents Contents(const Location& place, std::span<const FileData> entries, Progress& progress,
                         OperationHost* host) override;
};

void OpenSpecialFolder(Side side, std::string_view name);
// Remembers the login for that server until the program ends. From now on the lists of all servers also show
// administrative shares, such as C$.
void ShowAdminShares(std::string_view server, Login login);

// A file or folder as a list shows it, with its full path as its name. What is missing has only that.
FileData EntryAt(const std::string& path);

}  // namespace shell
