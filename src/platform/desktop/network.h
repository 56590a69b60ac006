// Shares of other computers, and folders that this one shares. What runs a tool belongs in a worker.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/desktop/tools.h"

struct KnownShare {
  std::string name;    // \\server\share
  std::string folder;  // where it is mounted; "": it is not
};
std::vector<KnownShare> KnownShares();  // from the mount table and the drive map: asks no server
inline bool CanEnumNetwork() {
  return !KnownShares().empty();
}
// The share that must be mounted before this path can be read; "" for none.
std::string MissingShareOf(std::string_view path);
std::vector<std::string> GetNetworkProviderNames();

struct Login {
  std::string user = {}, password = {};
};
struct ServerShare {
  std::string name, comment;
};
// The shared folders that the server itself names.
ToolResult ListShares(std::string_view server, const Login& login, std::vector<ServerShare>& shares,
                      const std::stop_token& stop);

struct ShareAddress {
  std::string server, share;  // the share of NFS is a path
  bool nfs = false;
  std::string Source() const { return nfs ? server + ":" + share : "//" + server + "/" + share; }
};
// "\\server\share", "//server/share" or "server:/path". Nothing for what a tool could take for an option.
std::optional<ShareAddress> ParseShareAddress(std::string_view typed);
bool IsUsableLogin(const Login& login);
bool MountsWithoutLogin(const ShareAddress& address);
ToolResult MountShare(const ShareAddress& address, const Login& login, const std::stop_token& stop);
ToolResult Unmount(std::string_view folder, const std::stop_token& stop);  // never by force
ToolResult EjectDrive(char letter, const std::stop_token& stop);

struct UserShare {
  std::string name, folder;
};
std::shared_ptr<const std::vector<UserShare>> UserShares();  // read again only when they have changed
std::string ShareNameOf(std::string_view folder);            // "": it is not shared
bool IsUsableShareName(std::string_view name);
ToolResult AddUserShare(std::string_view name, std::string_view folder);  // read-only, not for guests
ToolResult DeleteUserShare(std::string_view name);

// Who has this local file open through the file server of this computer.
ToolResult UsersOfFile(std::string_view path, std::set<std::string>& users, const std::stop_token& stop);
